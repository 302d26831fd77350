// Lists, which are java.util.Lists that grow at the end, and the two vectors of bytes.

%{
#include <cstdint>
#include <vector>

#include "core/list.h"
#include "core/unicodedatabase.h"
%}

namespace nivu {
template <class T>
class List {
public:
    List();
    List(const nivu::List<T> &other);
    %extend {
        int native_size() const { return $self->size(); }
        T native_at(int index) const { return jni::elementAt(*$self, index); }
        void native_add(const T &element) { $self->append(element); }
    }
};
}

%define %list(NAME, ELEMENT, JAVA_ELEMENT)
%typemap(javabase) nivu::List<ELEMENT> "java.util.AbstractList<JAVA_ELEMENT>"
%typemap(javainterfaces) nivu::List<ELEMENT> "java.util.RandomAccess"
%typemap(javacode) nivu::List<ELEMENT> %{
  @Override
  public int size() {
    return native_size();
  }

  /** A copy: changing it does not change the list. */
  @Override
  public JAVA_ELEMENT get(int index) {
    return native_at(index);
  }

  @Override
  public void add(int index, JAVA_ELEMENT element) {
    if (index < 0 || index > size()) throw new IndexOutOfBoundsException("index out of range");
    if (index < size()) throw new UnsupportedOperationException("A list grows at its end only");
    native_add(element);
    modCount++;
  }
%}
%template(NAME) nivu::List<ELEMENT>;
%enddef

%opaque(bidi::UnicodeDatabase)
namespace bidi {
class UnicodeDatabase {};
}

%list(ListInt, int, Integer)
%list(ListFloat, float, Float)
%list(ListLong, int64_t, Long)
%list(ListChar, nivu::Char, Char)
%list(ListString, nivu::String, String)
%list(ListPoint, nivu::Point, Point)
%list(ListRect, nivu::Rect, Rect)
%list(ListPath, nivu::Path, Path)
%list(ListColor, nivu::Color, Color)
%list(ListUnicodeDb, bidi::UnicodeDatabase, UnicodeDatabase)
%list(ListIntegerRange, kx::IntegerRange, IntegerRange)
%list(ListInkLocation, kx::InkLocation, InkLocation)
%list(ListInkItem, kx::InkItem, InkItem)
%list(ListItemRange, kx::ItemRange, ItemRange)
%list(ListInkRange, kx::InkRange, InkRange)
%list(ListCandidate, kx::Candidate, Candidate)
%list(ListSegment, kx::Segment, Segment)
%list(ListInkTag, kx::InkTag, InkTag)
%list(ListInkField, kx::InkField, InkField)
%list(ListSearchResult, kx::SearchResult, SearchResult)
%list(ListArchive, kx::Archive, Archive)
%list(ListBrush, nivu::Brush, Brush)

namespace std {
template <class T>
class vector {
public:
    vector();
    vector(size_t count);
    vector(const std::vector<T> &other);
    size_t size() const;
    size_t capacity() const;
    void reserve(size_t count);
    void clear();
    // Elements cross as 0 to 255; of what comes in, the low 8 bits count.
    %extend {
        bool isEmpty() const { return $self->empty(); }
        void add(unsigned char value) { $self->push_back(value); }
        unsigned char get(int index) const {
            jni::checkIndex(index, static_cast<int>($self->size()), "vector index out of range");
            return (*$self)[index];
        }
        void set(int index, unsigned char value) {
            jni::checkIndex(index, static_cast<int>($self->size()), "vector index out of range");
            (*$self)[index] = value;
        }
    }
};
}

%template(VectorByte) std::vector<unsigned char>;
%template(VectorChar) std::vector<char>;
