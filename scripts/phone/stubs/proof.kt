// An error on purpose: if the compiler doesn't report it, it has checked nothing.
private fun proof(module: expo.modules.kotlin.modules.Module): Int = module.appContext.reactContext
