// One item of ink.

%{
#include "ink/inkitem.h"
#include "jni/proxyuserparams.h"
%}

%listener(kx::InkItemUserParamsListener)
%valuesSpelledKx

namespace kx {

/// One item of ink: a pen stroke, or something that stands in its place. Without a time stamp it
/// gets the present time.
class InkItem {
public:
    %enumeration(kx::InkItem, Type,
        FlowMarker = 0, GuideBox = 1, CharBox = 2, StringHolder = 3, Stroke = 4, Dot = 5, Line = 6,
        Arc = 7, Constraint = 8)

    InkItem();
    InkItem(const InkItem &other);
    static InkItem createFlowMarker(int number, const nivu::TimeStamp &timeStamp);
    static InkItem createFlowMarker(int number);
    static InkItem createStringHolder(unsigned int characterCount, const nivu::TimeStamp &timeStamp);
    static InkItem createStringHolder(unsigned int characterCount);
    static InkItem createCharBox(const nivu::Rect &box, const nivu::TimeStamp &timeStamp);
    static InkItem createCharBox(const nivu::Rect &box);
    static InkItem createGuideBox(const nivu::Rect &box, const nivu::TimeStamp &timeStamp);
    static InkItem createGuideBox(const nivu::Rect &box);
    /// Times must be of the clock that System.currentTimeMillis() reads. By that of Android's pen
    /// events a stroke looks older than boxes, typeset text and written results, and no gesture
    /// works on these.
    static InkItem createStroke(const nivu::Path &path, const nivu::TimeStamp &start,
                                const nivu::TimeStamp &end);
    /// The time is that of its end, by the same clock.
    static InkItem createStroke(const nivu::Path &path, const nivu::TimeStamp &timeStamp);
    static InkItem createStroke(const nivu::Path &path);

    Type type() const;
    void setType(Type type);
    bool is(Type type) const;
    nivu::TimeStamp timeStamp() const;
    nivu::TimeStamp timeStampAt(int point) const;
    void setTimeStamp(const nivu::TimeStamp &timeStamp);
    unsigned int duration() const;
    void setDuration(unsigned int milliseconds);
    nivu::Path path() const;
    void setPath(const nivu::Path &path);
    int length() const;
    bool isEmpty() const;
    int flowMarker() const;

    nivu::Point barycenter() const;
    static nivu::Point barycenter(const nivu::Path &path);
    nivu::Rect boundingRect() const;
    static nivu::Rect boundingRect(const nivu::List<kx::InkItem> &items);
    static nivu::Rect boundingRect(const nivu::Path &path);
    InkItem mapped(const nivu::Transform &transform) const;
    InkItem simplified(const kx::IntegerRange &range) const;

    kx::InkItemUserParamsListener *userParamsListener() const;
    %extend {
        int getUserParams() const { return jni::userParamsId(*$self); }
        void setUserParams(int userParams, kx::InkItemUserParamsListener *listener,
                           jobject javaListener) {
            const auto object = jni::userParamsOfId(userParams);
            $self->setUserParams(object, jni::proxyOf(listener, javaListener));
        }
        bool updateUserParametersListener(kx::InkItemUserParamsListener *listener,
                                          jobject javaListener) {
            return !listener || $self->updateUserParamsListener(jni::proxyOf(listener, javaListener));
        }
    }

    int hashCode() const;
    %equality(kx::InkItem)
    %order(kx::InkItem)
};

}  // namespace kx

%valuesSpelledNivu
