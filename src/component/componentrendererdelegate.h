#pragma once

#include "render/rendererdelegate.h"

namespace nivu {

/// Base of the renderer delegates that know what a component writes on its page.
class ComponentRendererDelegate : public IRendererDelegate {};

}  // namespace nivu
