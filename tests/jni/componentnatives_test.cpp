#include "jni/componentnatives.h"

#include <atomic>

#include "bindingtest.h"
#include "component/geometry/geometryrendererdelegate.h"
#include "document/document.h"
#include "support/pen.h"
#include "utils/archive.h"

namespace {

using ComponentNativesThreads = BindingTest;

void drawCorner(kx::Component& component) {
    const support::PenStroke stroke = support::Writer().draw({200, 200, 203, 500, 500, 497});
    component.penDown(stroke.front().x, stroke.front().y);
    for (const support::PenPoint& point : stroke)
        component.penMove(point.x, point.y);
    component.penUp(stroke.back().x, stroke.back().y);
}

TEST_F(ComponentNativesThreads, DelegatesListenersAndCopiesComeAndGoWhileItDraws) {
    std::atomic<int> lines = 0;
    java.addMethod("a/Drawing", "drawLine", "(Lcom/quentacore/LinePrimitive;J)V",
                   [&](const Arguments&) {
                       ++lines;
                       lines.notify_all();
                       return jvalue();
                   });
    java.addMethod("a/Drawing", "update", "(Lcom/quentacore/Component;)V",
                   [](const Arguments&) { return jvalue(); });
    const jobject javaComponent = java.newObject("com/quentacore/GeometryComponent");
    const jobject peer = java.newObject("a/Drawing");
    const kx::ComponentListener listener;
    const nivu::GeometryRendererDelegate delegate;
    kx::InputMethodConfig config;
    config.addResource(ENGINE_RESOURCES "/shape.res");
    int references = 0;

    for (int round = 0; round < 4; ++round) {
        auto* const component = new geometry::GeometryComponent;
        const auto set = [&](bool hasPeers) {
            jni::setListener(*component, javaComponent, hasPeers ? &listener : nullptr, peer);
            jni::setDelegate(*component, javaComponent, hasPeers ? &delegate : nullptr, peer);
        };
        nivu::Document document(testing::TempDir() + "never saved " + std::to_string(round));
        document.addPage();
        nivu::Page page = document.page(0);
        component->setPage(&page);
        component->setFrame(0, 0, 1024, 1024);
        set(true);
        component->initialize();
        jni::setConfig(*component, config);
        lines = 0;
        drawCorner(*component);
        component->currentState();  // lets it settle
        lines.wait(0);

        std::thread replacing = attachedThread([&, copy = jni::copyComponent(*component)] {
            for (int i = 0; i < 20; ++i) {
                set(i % 4 != 0);
                component->drawFrame();
            }
            jni::deleteComponent(copy);
        });
        component->undo();
        component->redo();
        jni::deleteComponent(component);
        replacing.join();
        if (round == 0)
            references = java.globalReferences();  // with the classes, which stay
        EXPECT_EQ(java.globalReferences(), references);
    }
}

}  // namespace
