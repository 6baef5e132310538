// Wrong on purpose: when this isn't reported, nothing else would be.
private fun proof(module: expo.modules.kotlin.modules.Module): Int = module.appContext.reactContext
