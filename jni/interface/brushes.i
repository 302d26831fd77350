// Brushes, and the tools that use them.

%{
#include <sstream>

#include "document/page/page.h"
#include "render/tools/tool.h"
%}

%typemap(check) const char *brushName %{
  if (!$1) {
    throwJavaException(jenv, jni::NullPointerException, "null string");
    return $null;
  }
%}

// A name of any bytes is no modified UTF-8.
%typemap(out) const char *getTextureName "$result = jni::newString(jenv, $1);"

%address(std::istringstream &)

// A native that reads a record from a stream, and the Java method that makes the stream.
%define %readsRecord(NAME)
%javamethodmodifiers NAME "private";
void NAME(std::istringstream &stream);
%proxycode %{
  /** False for a broken record, which changes nothing. */
  public boolean NAME(VectorChar record) {
    return ByteStream.read(record, stream -> NAME(stream));
  }
%}
%enddef

namespace nivu {

class Brush {
public:
    %enumeration(nivu::Brush, Style,
        Plain = 0, Calligraphic = 1, Qalam = 2, Soft = 3, Pencil = 4, Dashed = 5, Eraser = 6)
    %enumeration(nivu::Brush, BrushType,
        FeltPen = 0, FountainPen = 1, CalligraphicQuill = 2, CalligraphicBrush = 3, Qalam = 4,
        DrawingPencil = 5, Eraser = 6)

    Brush();
    Brush(const Brush &other);

    void configure(const char *brushName);
    void configure(BrushType type);
    nivu::String getBrushDescription() const;

    void setTextureName(const nivu::String &name);
    const char *getTextureName() const;
    void setTextureSize(int pixels);
    int getTextureSize() const;
    void setWidthMultiplier(float multiplier);
    float getWidthMultiplier() const;
    void setZoomMultiplier(float multiplier);
    float getZoomMultiplier() const;
    void setSaturationMultiplier(float multiplier);
    float getSaturationMultiplier() const;
    void setStyle(Style style);
    Style getStyle() const;
    void setBrushType(BrushType type);
    BrushType getBrushType() const;

    std::vector<char> getSerializedBrush() const;
    %readsRecord(setSerializedBrush)
};

class ParameterizedBrush {
public:
    %enumeration(nivu::ParameterizedBrush, Smoothing, None = 0, Quad = 1, CatmullRom = 2, Full = 3)

    ParameterizedBrush();
    ParameterizedBrush(const Brush &brush);
    ParameterizedBrush(const ParameterizedBrush &other);

    void setBrushColor(const Color &color);
    Color color() const;
    void setSmoothingType(Smoothing smoothing);
    Smoothing smoothing() const;
    static const char *c_strSmoothing(Smoothing smoothing);
    void setWidth(float width);
    float width() const;
    void setBrush(const Brush &brush);
    Brush brush() const;
    void configureBrush(nivu::Brush::BrushType type, float width);
    void configureBrush(const char *brushName, float width);
    nivu::String getHash() const;

    std::vector<char> getSerializedParameterizedBrush() const;
    %readsRecord(setSerializedParametrizedBrush)
};

class Brushes {
public:
    Brushes();
    Brushes(const Brushes &other);

    void addBrush(const Brush &brush);
    nivu::List<nivu::Brush> getBrushes() const;
};

%enumeration(nivu, NIVUTool, Pen = 0, OtherPen = 1, Selector = 2, Eraser = 3, Hand = 4)

/// Java can't make one.
class Tool {
public:
    NIVUTool type() const;
    void setPage(nivu::Page *page);
    void configureRenderer();

    void penDown(const pt3 &point);
    void penMove(const pt3 &point);
    void penUp(const pt3 &point);
    void penAbort();

    void setParameterizedBrush(const ParameterizedBrush &brush);
    void setWidth(float width);
    void setColor(const Color &color);
    void setSmoothingType(nivu::ParameterizedBrush::Smoothing smoothing);
};

}  // namespace nivu
