// What holds for all natives: how arguments and results cross, what is checked, who owns what.
// The macros for the other files stand at the end.

%{
#include "jni/generated.h"
%}

%include <enumtypeunsafe.swg>
%javaconst(1);
// generate.cmake turns the name of the constants into a comment.
%typemap(jstype) enum SWIGTYPE "int /*$javaclassname*/"
%nodefaultctor;

%pragma(java) jniclasscode=%{
  static {
    System.loadLibrary("QuentaCore");
  }
%}

// ---- Exceptions

// No C++ exception leaves a native, and what a callback has thrown meanwhile is thrown here.
%exception %{
  {
    jni::NativeCall call(jenv);
    try {
      $action
    } catch (...) {
      call.raiseCaught();
      return $null;
    }
    if (call.raiseKept()) return $null;
  }
%}

// ---- Objects as arguments: a handle, followed by the Java object, which keeps it alive

// From here on, 0 for this parameter is a NullPointerException with this text.
%define %nullText(PARAMETER, TEXT)
%typemap(in) PARAMETER %{
  $1 = reinterpret_cast<$1_ltype>($input);
  if (!$1) {
    throwJavaException(jenv, jni::NullPointerException, TEXT);
    return $null;
  }
%}
%enddef

// The same for a parameter that Java passes by value.
%define %nullValueText(PARAMETER, TEXT)
%typemap(in) PARAMETER %{
  try {
    if (!$input) throw jni::JavaError{jni::NullPointerException, TEXT};
    $1 = *reinterpret_cast<$&1_ltype>($input);
  } catch (...) {
    jni::raiseCaughtException(jenv);
    return $null;
  }
%}
%enddef

// Ends one of the two above.
%define %usualNullText(PARAMETER)
%typemap(in) PARAMETER;
%enddef

%nullText(SWIGTYPE &, "$1_type reference is null")
%nullValueText(SWIGTYPE, "Attempt to dereference null $1_type")
%typemap(in) SWIGTYPE * "$1 = reinterpret_cast<$1_ltype>($input);"
%typemap(in) SWIGTYPE *self %{
  $1 = reinterpret_cast<$1_ltype>($input);
  if (!$1 && !jni::takesNoObject("$symname")) {
    throwJavaException(jenv, jni::NullPointerException, "$*1_ltype const & reference is null");
    return $null;
  }
%}

// Between these two the null texts give the values of core the namespace of the ink model.
%define %valuesSpelledKx
%nullText(const nivu::Path &, "kx::Path const & reference is null")
%nullText(const nivu::Point &, "kx::Point const & reference is null")
%nullText(const nivu::Rect &, "kx::Rect const & reference is null")
%nullText(const nivu::TimeStamp &, "kx::TimeStamp const & reference is null")
%nullText(const nivu::Transform &, "kx::Transform const & reference is null")
%enddef
%define %valuesSpelledNivu
%usualNullText(const nivu::Path &)
%usualNullText(const nivu::Point &)
%usualNullText(const nivu::Rect &)
%usualNullText(const nivu::TimeStamp &)
%usualNullText(const nivu::Transform &)
%enddef

// Parameters that Java does not see, for natives that make proxies.
%typemap(in, numinputs=0) JNIEnv *env "$1 = jenv;"
%typemap(in, numinputs=0) jobject javaSelf "$1 = jarg1_;"

// A listener that is declared as `TYPE *listener, jobject javaListener` comes with its Java
// object. Null means none; one that was deleted must not pass for that.
%define %listener(TYPE)
%typemap(in) (TYPE *listener, jobject javaListener) %{
  $1 = reinterpret_cast<$1_ltype>($input);
  $2 = $input_;
%}
%typemap(javain, pre="    if ($javainput != null && $javaclassname.getCPtr($javainput) == 0)
      throw new NullPointerException(\"$*1_ltype const & reference is null\");")
    TYPE *listener "$javaclassname.getCPtr($javainput)"
%enddef

// A parameter that is a bare long in Java: the address of something that no native makes.
%define %address(PARAMETER)
%typemap(jni) PARAMETER "jlong"
%typemap(jtype) PARAMETER "long"
%typemap(jstype) PARAMETER "long"
%typemap(javain) PARAMETER "$javainput"
%enddef
%address(void *)

// ---- Objects as results

%typemap(out) SWIGTYPE "$result = jni::ownedCopy<$1_ltype>(jenv, SWIG_STD_MOVE($1));"

// The native lends a part of its object, which may change or go at any time: Java gets a copy.
%typemap(javaout) const SWIGTYPE & {
    return new $javaclassname(new $javaclassname($jnicall, false).keeping(this));
  }

// Any other reference is the object itself, unless the macro below says otherwise.
%typemap(javaout) SWIGTYPE & {
    $jnicall;
    return this;
  }

// For `TYPE name`, a result that lives in or by its object, and so keeps that from the collector.
// OWNED is true for a result by value.
%define %keepsOwner(RESULT, JAVA_CLASS, OWNED)
%typemap(javaout) RESULT {
    long handle = $jnicall;
    return handle == 0 ? null : new JAVA_CLASS(handle, OWNED).keeping(this);
  }
%enddef

// For `TYPE name`, the one part of its object that Java changes in place. It keeps the object from
// the collector, and counts as deleted when that is.
%define %lends(RESULT, JAVA_CLASS)
%typemap(javaout) RESULT {
    synchronized (this) {
      long handle = $jnicall;
      JAVA_CLASS part = kept instanceof Loan ? (JAVA_CLASS) ((Loan) kept).part : null;
      if (JAVA_CLASS.getCPtr(part) == 0) {
        part = new JAVA_CLASS(handle, false).keeping(this);
        kept = new Loan(part, part::delete);
      }
      return part;
    }
  }
%enddef

// For `TYPE Class::name`, a callback whose Java method does not call its native: the library's
// threads call it, also while the application deletes a listener that it has replaced.
%define %doesNothing(RESULT)
%typemap(javaout) RESULT "{}"
%enddef

// ---- Text, numbers and flags

%typemap(jni) nivu::String, const nivu::String & "jbyteArray"
%typemap(jtype) nivu::String, const nivu::String & "byte[]"
%typemap(jstype) nivu::String, const nivu::String & "String"
%typemap(javain) nivu::String, const nivu::String & "Utf8.bytes($javainput)"
%typemap(javaout) nivu::String, const nivu::String & {
    return Utf8.text($jnicall);
  }
%typemap(in) nivu::String "if (!jni::readString(jenv, $input, $1)) return $null;"
%typemap(in) const nivu::String & (nivu::String text) %{
  if (!jni::readString(jenv, $input, text)) return $null;
  $1 = &text;
%}
%typemap(out) nivu::String "$result = jni::newByteArray(jenv, $1.string());"
%typemap(out) const nivu::String & "$result = jni::newByteArray(jenv, $1->string());"

%typemap(in) const char * (jni::JavaChars characters) %{
  if (!characters.take(jenv, $input)) return $null;
  $1 = const_cast<char *>(characters.get());
%}
%typemap(freearg) const char * ""

%apply long long { long, int64_t };
%apply const long long & { const long &, const int64_t & };

// `bool *atomicResult` is an AtomicBoolean, which is looked at before all other arguments.
%typemap(jni) bool *atomicResult "jobject"
%typemap(jtype) bool *atomicResult "java.util.concurrent.atomic.AtomicBoolean"
%typemap(jstype) bool *atomicResult "java.util.concurrent.atomic.AtomicBoolean"
%typemap(javain) bool *atomicResult "$javainput"
%typemap(arginit) bool *atomicResult %{
  jni::BooleanResult atomicResult;
  if (!atomicResult.bind(jenv, j$1)) return $null;
%}
%typemap(in) bool *atomicResult "$1 = &atomicResult.value;"
%typemap(argout) bool *atomicResult "atomicResult.store(jenv);"

// The natives know the application's objects on ink by ids. An id has one owner, so the object is
// registered anew for each call; not when the native will refuse it.
%typemap(jstype) int userParams, int getUserParams "Object"
%typemap(javain) int userParams
    "swigCPtr == 0 ? 0 : UserParamsGrefHelper.addUserParams($javainput)"
%typemap(javaout) int getUserParams {
    synchronized (this) {  // or the finaliser could take the id away before it is looked up
      return UserParamsGrefHelper.getUserParams($jnicall);
    }
  }

// ---- The Java classes

%typemap(javabody) SWIGTYPE %{
  private transient volatile long swigCPtr;
  private transient boolean owned;
  private transient Deletion deletion;
  private transient Object kept;

  protected $javaclassname(long handle, boolean owned) {
    this.swigCPtr = handle;
    this.owned = owned;
  }

  /** The handle that the natives take: 0 for null, and after a delete. */
  public static long getCPtr($javaclassname object) {
    return object == null ? 0 : object.swigCPtr;
  }

  $javaclassname keeping(Object owner) {
    kept = owner;
    return this;
  }

  /** What a copy keeps from the collector: what this one keeps, or else this one. */
  final synchronized Object origin() {
    return kept == null ? this : kept;
  }

  /** Null unless it falls to the caller to free the native object. */
  final Deletion beginDelete() {
    Deletion other;
    do {
      synchronized (this) {
        if (!owned) {
          forget();
          return null;
        }
        if (deletion == null || deletion.wasRefused()) return deletion = Deletion.begin(this);
        other = deletion;
      }
    } while (!other.awaitAcceptance());
    return null;
  }

  synchronized void forget() {
    swigCPtr = 0;
    owned = false;
    if (kept instanceof Loan) ((Loan) kept).end.run();
    kept = null;
  }
%}

%typemap(javabody_derived) SWIGTYPE %{
  private transient volatile long swigCPtr;

  protected $javaclassname(long handle, boolean owned) {
    super($imclassname.$javaclazznameSWIGUpcast(handle), owned);
    swigCPtr = handle;
  }

  /** The handle that the natives take: 0 for null, and after a delete. */
  public static long getCPtr($javaclassname object) {
    return object == null ? 0 : object.swigCPtr;
  }

  @Override
  $javaclassname keeping(Object owner) {
    super.keeping(owner);
    return this;
  }

  @Override
  synchronized void forget() {
    swigCPtr = 0;
    super.forget();
  }
%}

// No monitor is held during the native and the handle stays valid, for a last callback's sake. A
// delete that throws was refused.
%define %deleteMethod(TYPEMAP)
%typemap(TYPEMAP, methodname="delete", methodmodifiers="public", parameters="") SWIGTYPE {
    Deletion attempt = beginDelete();
    if (attempt == null) return;
    try {
      $jnicall;
    } catch (RuntimeException refusal) {
      attempt.refuse();
      throw refusal;
    } finally {
      if (attempt.end()) forget();
    }
  }
%enddef
%deleteMethod(javadestruct)
%deleteMethod(javadestruct_derived)

// A class that Java only passes on: it has no natives, and is never freed.
%define %opaque(TYPE)
%nodefaultdtor TYPE;
%typemap(javadestruct) TYPE ""
%typemap(javabody) TYPE %{
  private final transient long swigCPtr;

  protected $javaclassname(long handle, boolean owned) {
    swigCPtr = handle;
  }

  public static long getCPtr($javaclassname object) {
    return object == null ? 0 : object.swigCPtr;
  }
%}
%enddef

// ---- Inside a class

// `= preset` marks a default argument. The shorter overloads leave it out of the C++ call, so the
// value is that of the header.
//
// `int hashCode() const` gives the low half of the hash, and a set of flags goes in as an `int`.

// A nested class of int constants: `Name = number, ...`. The numbers are checked against C++.
%define %enumeration(OWNER, NAME, CONSTANTS...)
enum class NAME { CONSTANTS };
%insert("header") %{ QUENTA_CHECK_ENUMERATION(OWNER::NAME, CONSTANTS) %}
%enddef

// Every constructor of the class ends with this Java statement, in which `original` is its
// parameter of that name, or null.
%define %afterConstruction(TYPE, JAVA_TYPE, STATEMENT)
%typemap(javaconstruct) TYPE {
    this($imcall, true);
    STATEMENT;
  }
%proxycode %{
  private static final JAVA_TYPE original = null;  // for the constructors without such a parameter
%}
%enddef

// What is made from `original` keeps that from the collector, or in its place what that keeps.
%define %keepsOrigin(TYPE, JAVA_TYPE)
%afterConstruction(TYPE, JAVA_TYPE, keeping(original == null ? null : original.origin()))
%enddef

// A native that is one operator of the class.
%define %comparison(TYPE, NAME, OPERATOR)
%extend { bool NAME(const TYPE &other) const { return *$self OPERATOR other; } }
%enddef

// `nativeEquals`, and Java's `equals` upon it. The class needs a `hashCode` that agrees.
%define %equals(TYPE)
%comparison(TYPE, nativeEquals, ==)
%proxycode %{
  @Override
  public boolean equals(Object other) {
    return other == this || (other instanceof $javaclassname && nativeEquals(($javaclassname) other));
  }
%}
%enddef

// The same with `notEquals`.
%define %equality(TYPE)
%equals(TYPE)
%comparison(TYPE, notEquals, !=)
%enddef

%define %order(TYPE)
%comparison(TYPE, isLower, <)
%comparison(TYPE, isLowerOrEqual, <=)
%comparison(TYPE, isGreater, >)
%comparison(TYPE, isGreaterOrEqual, >=)
%enddef

// For a class without a native hash: a Java expression of what its equality compares.
%define %javaHashCode(EXPRESSION...)
%proxycode %{
  @Override
  public int hashCode() {
    return EXPRESSION;
  }
%}
%enddef
