package tr.nuv.crashes

import android.content.Context
import com.facebook.react.common.JavascriptException
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

private const val MOST_PLACES = 10

/**
 * Stores the error with which native code ends the app, for the app's log at the next start. Leaves out its message,
 * which can contain what was typed.
 */
class CrashesModule : Module() {
  @Volatile
  private var screen = ""

  private fun stored() = appContext.reactContext?.getSharedPreferences("crashes", Context.MODE_PRIVATE)

  private fun store(error: Throwable) {
    val lines = generateSequence(error) { it.cause }.flatMap { cause ->
      listOf(cause.javaClass.name) + cause.stackTrace.take(MOST_PLACES).map { "at $it" }
    }
    val text = "$screen: ${lines.joinToString("\n")}"
    stored()?.edit()?.putString("text", text)?.putLong("at", System.currentTimeMillis())?.commit()
  }

  override fun definition() = ModuleDefinition {
    Name("Crashes")

    OnCreate {
      val next = Thread.getDefaultUncaughtExceptionHandler()
      Thread.setDefaultUncaughtExceptionHandler { thread, error ->
        // An error of the app's JavaScript is in its log already.
        if (error !is JavascriptException) runCatching { store(error) }
        next?.uncaughtException(thread, error)
      }
    }

    Function("setScreen") { name: String -> screen = name }

    Function("take") {
      val text = stored()?.getString("text", null)
      val at = stored()?.getLong("at", 0) ?: 0
      stored()?.edit()?.clear()?.apply()
      text?.let { mapOf("at" to at.toDouble(), "text" to it) }
    }
  }
}
