// The library as Java sees it. SWIG makes of each declaration the C++ function, the native in
// quentacoreJNI and the method of the Java class; frame.i says how.
//
// No header is read: a class is declared anew with just what Java gets, and the compiler checks
// that against the real one. The order of overloads gives their numbers, which are part of the
// contract in tests/java/natives.txt. A comment with three slashes goes into the Java class.

%module quentacore

%include "frame.i"

// Values
%include "text.i"
%include "geometry.i"
%include "path.i"
%include "log.i"

// The ink model
%include "locations.i"
%include "items.i"
%include "userparams.i"
%include "ranges.i"
%include "tree.i"
%include "layout.i"
%include "field.i"
%include "searchresult.i"

// Input methods
%include "inputmethodconfig.i"
%include "inputmethod.i"
%include "inputmethodlistener.i"
%include "calculator.i"

// Stored ink, and search
%include "archive.i"
%include "inksearch.i"

// Documents, and drawing on their pages
%include "documents.i"
%include "storables.i"
%include "brushes.i"

// The geometry component
%include "delegates.i"
%include "geometryuserparams.i"
%include "componentlisteners.i"
%include "component.i"

%include "lists.i"
