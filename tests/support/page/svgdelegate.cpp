#include "support/page/svgdelegate.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <iomanip>
#include <locale>
#include <span>
#include <sstream>

#include "core/plane.h"
#include "document/storable/primitives.h"
#include "document/storable/stroke.h"
#include "render/pagerenderer.h"
#include "render/stroke/pipeline.h"

namespace support {

namespace {

constexpr float pageSide = 1024;
/// Brush changes are never merged, so one with this texture marks a place in the renderer's queue.
constexpr char markTexture[] = "queue mark";

/// Whether nobody would see it if a line went from the first point to the last.
bool isStraight(std::span<const nivu::pt3> points) {
    constexpr float unseen = 0.4f;
    const auto placeOf = [](const nivu::pt3& point) { return nivu::Point(point.x, point.y); };
    const nivu::Point from = placeOf(points.front()), to = placeOf(points.back());
    return std::ranges::all_of(points, [&](const nivu::pt3& point) {
        const nivu::Point place = placeOf(point);
        return pointDistance(place, nearestPointOfSegment(place, from, to)) <= unseen;
    });
}

std::string escaped(const std::string& text) {
    std::string result;
    for (const char c : text)
        result += std::strchr("<>&\"", c) ? "&#" + std::to_string(c) + ";" : std::string(1, c);
    return result;
}

const char* constraintName(std::int32_t bit) {
    constexpr const char* names[] = {"junction",   "connection",  "center junction",
                                     "horizontal", "vertical",    "angle attraction",
                                     "parallel",   "right angle", "equal lengths",
                                     "length",     "equal radii", "equal angles",
                                     "angle"};
    const auto index = static_cast<std::size_t>(std::countr_zero(static_cast<std::uint32_t>(bit)));
    return index < std::size(names) ? names[index] : "other";
}

class SvgText {
public:
    explicit SvgText(const Picture& picture) : picture(picture) {
        out.imbue(std::locale::classic());
        out << "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" << picture.frameWidth
            << "\" height=\"" << picture.frameHeight << "\">\n"
            << "<rect width=\"100%\" height=\"100%\" fill=\"#ddd\"/>\n";
        const nivu::Point origin = picture.pixelOf(0, 0);
        const float scale = picture.zoom[0][0] * picture.fit[0][0];
        out << "<g transform=\"translate(" << origin.x() << ' ' << origin.y() << ") scale(" << scale
            << ")\" fill=\"none\" stroke-linecap=\"round\" stroke-linejoin=\"round\">\n"
            << std::fixed << std::setprecision(2);
        for (const DrawnLayer& layer : picture.layers) {
            out << "<g class=\"layer\" data-name=\"" << escaped(layer.name) << "\">\n";
            if (layer.background)
                background(*layer.background);
            items(layer.items);
            out << "</g>\n";
        }
        out << "<g class=\"overlay\">\n";
        items(picture.overlay);
        out << "</g>\n</g>\n</svg>\n";
    }

    std::string text() const { return out.str(); }

private:
    void paint(const char* attribute, const nivu::Color& color) {
        out << ' ' << attribute << "=\"rgb(" << int{color.redComponent()} << ','
            << int{color.greenComponent()} << ',' << int{color.blueComponent()} << ")\" opacity=\""
            << color.alpha() << '"';
    }

    void background(const nivu::Color& color) {
        const float longer = std::max(picture.pageWidth, picture.pageHeight);
        const bool hasSize = picture.pageWidth > 0 && picture.pageHeight > 0;
        const float width = hasSize ? pageSide * picture.pageWidth / longer : pageSide;
        const float height = hasSize ? pageSide * picture.pageHeight / longer : pageSide;
        out << "<rect y=\"" << pageSide - height << "\" width=\"" << width << "\" height=\""
            << height << '"';
        paint("fill", color);
        out << "/>\n";
    }

    /// Neighbours with one id share a group.
    void items(const std::vector<DrawnItem>& all) {
        for (std::size_t i = 0; i < all.size(); ++i) {
            if (i == 0 || all[i].id != all[i - 1].id)
                beginGroup(all[i]);
            item(all[i]);
            if (i + 1 == all.size() || all[i].id != all[i + 1].id)
                out << "</g>\n";
        }
    }

    void beginGroup(const DrawnItem& first) {
        out << "<g class=\"item\" data-id=\"" << first.id << '"';
        if (const auto& mark = first.constraint) {
            out << " data-constraint=\"" << constraintName(mark->mType) << "\" data-state=\""
                << (mark->mExplicit ? "explicit" : "implicit") << (mark->mNew ? " new" : "")
                << (mark->mPartial ? " partial" : "") << (mark->mApplied ? " applied" : "") << '"';
        }
        out << ">\n";
    }

    void item(const DrawnItem& drawn) {
        const std::vector<nivu::pt3>& points = drawn.points;
        if (points.empty())
            return;
        out << "<g";
        paint("stroke", drawn.brush.color());
        out << ">\n";
        const float width = points[points.size() / 2].w;
        if (drawn.kind == DrawnItem::Point)
            polyline({points[0]}, 2 * width);
        else if (drawn.brush.brush().getStyle() == nivu::Brush::Style::Dashed)
            polyline(points, width, true);
        else
            varyingLine(points);
        if (drawn.firstArrow)
            arrowHead(points.front(), points[1]);
        if (drawn.lastArrow)
            arrowHead(points.back(), points[points.size() - 2]);
        for (const nivu::Point& focus : drawn.foci)
            polyline({{focus.x(), focus.y(), 0}}, width);
        out << "</g>\n";
    }

    /// One polyline for each stretch of about one width.
    void varyingLine(const std::vector<nivu::pt3>& points) {
        constexpr float widthTolerance = 0.04f;
        std::vector<nivu::pt3> stretch;
        for (const nivu::pt3& point : points) {
            stretch.push_back(point);
            if (std::abs(point.w - stretch[0].w) > widthTolerance * stretch[0].w) {
                polyline(stretch, (stretch[0].w + point.w) / 2);
                stretch = {point};
            }
        }
        polyline(stretch, stretch[0].w);
    }

    void arrowHead(const nivu::pt3& tip, const nivu::pt3& from) {
        constexpr float spread = 0.4f;
        const float back = std::atan2(from.y - tip.y, from.x - tip.x), length = 8 + 3 * tip.w;
        const auto barb = [&](float angle) {
            return nivu::pt3{tip.x + length * std::cos(angle), tip.y + length * std::sin(angle), 0};
        };
        polyline({barb(back - spread), tip, barb(back + spread)}, tip.w);
    }

    /// A single point gives a dot.
    void polyline(const std::vector<nivu::pt3>& points, float width, bool dashed = false) {
        out << "<path stroke-width=\"" << width << '"';
        if (dashed)
            out << " stroke-dasharray=\"" << 2 * width << ' ' << 2.5f * width << '"';
        out << std::setprecision(1) << " d=\"M" << points[0].x << ' ' << points[0].y;
        std::size_t written = 0;
        for (std::size_t i = 0; i < points.size(); ++i) {
            if (i + 1 < points.size() && isStraight({&points[written], i + 2 - written}))
                continue;
            out << 'L' << points[i].x << ' ' << points[i].y;
            written = i;
        }
        out << std::setprecision(2) << "\"/>\n";
    }

    const Picture& picture;
    std::ostringstream out;
};

}  // namespace

std::vector<DrawnItem> Picture::items() const {
    std::vector<DrawnItem> all;
    for (const DrawnLayer& layer : layers)
        all.insert(all.end(), layer.items.begin(), layer.items.end());
    return all;
}

nivu::Point Picture::pixelOf(float x, float y) const {
    const glm::vec4 centred = zoom * fit * glm::vec4(x - pageSide / 2, pageSide / 2 - y, 0, 1);
    return {frameWidth / 2 + centred.x, frameHeight / 2 - centred.y};
}

std::string Picture::svg() const {
    return SvgText(*this).text();
}

Picture SvgDelegate::picture() const {
    const std::lock_guard lock(pictureMutex);
    return shown;
}

Picture SvgDelegate::catchUp(nivu::PageRenderer& renderer) {
    nivu::Brush mark;
    mark.setTextureName(markTexture);
    std::unique_lock lock(pictureMutex);
    const int number = ++marksSent;
    nivu::ParameterizedBrush numbered(mark);  // the renderer may tell a brush more than once
    numbered.setWidth(static_cast<float>(number));
    renderer.notifyBrushChanged(numbered);
    changed.wait(lock, [&] { return marksSeen >= number; });
    return shown;
}

Picture SvgDelegate::redraw(nivu::PageRenderer& renderer) {
    renderer.notifyDrawRequest();
    return catchUp(renderer);
}

int SvgDelegate::draws() const {
    const std::lock_guard lock(pictureMutex);
    return endedDraws;
}

Picture SvgDelegate::waitForDraws(int count) const {
    std::unique_lock lock(pictureMutex);
    changed.wait(lock, [&] { return endedDraws >= count; });
    return shown;
}

void SvgDelegate::setBrush(const nivu::ParameterizedBrush& newBrush) {
    if (!std::string(newBrush.brush().getTextureName()).starts_with(markTexture)) {
        brush = newBrush;
        return;
    }
    const std::lock_guard lock(pictureMutex);
    marksSeen = std::max(marksSeen, static_cast<int>(newBrush.width()));
    changed.notify_all();
}

void SvgDelegate::setBackgroundColor(const nivu::Color& color) {
    drawing.back().background = color;
}

void SvgDelegate::setPageDimensions(float width, float height) {
    const std::lock_guard lock(pictureMutex);
    shown.pageWidth = width;
    shown.pageHeight = height;
}

void SvgDelegate::setFrame(float, float, float width, float height) {
    const std::lock_guard lock(pictureMutex);
    shown.frameWidth = width;
    shown.frameHeight = height;
}

void SvgDelegate::setViewFit(glm::mat4 fit) {
    const std::lock_guard lock(pictureMutex);
    shown.fit = fit;
}

void SvgDelegate::setZoom(glm::mat4 zoom) {
    const std::lock_guard lock(pictureMutex);
    shown.zoom = zoom;
}

void SvgDelegate::beginModelDrawUpdate() {
    drawing.clear();
}

void SvgDelegate::endModelDrawUpdate() {
    const std::lock_guard lock(pictureMutex);
    shown.layers = std::move(drawing);
    if (!showsSelection)
        shown.overlay.clear();
    ++endedDraws;
    changed.notify_all();
}

void SvgDelegate::beginTemporaryDraw() {
    drawing.assign(1, {});
    sawItemBracket = false;
}

void SvgDelegate::endTemporaryDraw() {
    const std::lock_guard lock(pictureMutex);
    shown.overlay = std::move(drawing.back().items);
    showsSelection = sawItemBracket;
}

void SvgDelegate::beginLayerDraw(const nivu::String& name) {
    drawing.push_back({name.string(), {}, {}});
}

void SvgDelegate::drawPendingStroke(const nivu::Stroke& stroke, long id) {
    nivu::Pipeline pipeline(nivu::Pipeline::Type::PostStorage, brush);
    pipeline.send(stroke);
    const GraphicPath& path = *pipeline.result();
    // A stroke's widths are those of a texture, of which the ink fills only the middle.
    const float inkShare = 1 / brush.brush().getWidthMultiplier();
    DrawnItem& item = add(DrawnItem::Stroke, id, {});
    for (std::size_t i = 0; i < path.widths.size(); ++i)
        item.points.push_back({path.xy[2 * i], path.xy[2 * i + 1], path.widths[i] * inkShare});
}

void SvgDelegate::drawLine(const nivu::LinePrimitive& line, long id) {
    DrawnItem& item = add(DrawnItem::Line, id, {line.p1(), line.p2()});
    item.firstArrow = line.firstHasArrowHead();
    item.lastArrow = line.lastHasArrowHead();
}

void SvgDelegate::drawArc(const nivu::ArcPrimitive& arc, long id) {
    DrawnItem& item = add(DrawnItem::Arc, id, arc.path().points());
    item.firstArrow = arc.firstHasArrowHead() && item.points.size() > 1;
    item.lastArrow = arc.lastHasArrowHead() && item.points.size() > 1;
}

void SvgDelegate::drawPoint(const nivu::PointPrimitive& point, long id) {
    add(DrawnItem::Point, id, {point.point()});
}

void SvgDelegate::drawCenter(const nivu::PointPrimitive& focus, long) {
    drawing.back().items.back().foci.push_back(focus.point());
}

void SvgDelegate::beginItemID(long id, void* metadata) {
    sawItemBracket = true;
    GeometryRendererDelegate::beginItemID(id, metadata);
}

DrawnItem& SvgDelegate::add(DrawnItem::Kind kind, long id, const std::vector<nivu::Point>& points) {
    DrawnItem item{kind, id, constraint, brush, {}, {}};
    for (const nivu::Point& point : points)
        item.points.push_back({point.x(), point.y(), brush.width()});
    return drawing.back().items.emplace_back(std::move(item));
}

}  // namespace support
