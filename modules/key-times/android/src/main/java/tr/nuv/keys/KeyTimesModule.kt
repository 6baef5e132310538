package tr.nuv.keys

import android.os.SystemClock
import android.view.KeyEvent
import android.view.KeyboardShortcutGroup
import android.view.Menu
import android.view.Window
import android.widget.EditText
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.util.concurrent.ConcurrentLinkedDeque

private const val RETURN = "\n"
private const val EMPTY_BACKSPACE = "emptyBackspace"

/** More keys than these don't wait for the app. */
private const val MOST = 200

private class Pressed(val text: String, val at: Long)

/** Hears each key of a real keyboard before any field does, and leaves it to them. */
private class Listening(private val inner: Window.Callback, private val heard: (KeyEvent) -> Unit) :
  Window.Callback by inner {

  override fun dispatchKeyEvent(event: KeyEvent): Boolean {
    if (event.action == KeyEvent.ACTION_DOWN) heard(event)
    return inner.dispatchKeyEvent(event)
  }

  // What Java has a body for isn't handed on by itself.
  override fun onProvideKeyboardShortcuts(data: MutableList<KeyboardShortcutGroup>?, menu: Menu?, deviceId: Int) =
    inner.onProvideKeyboardShortcuts(data, menu, deviceId)

  override fun onPointerCaptureChanged(hasCapture: Boolean) = inner.onPointerCaptureChanged(hasCapture)
}

/** When a key was pressed, however busy the app was since: a field only tells that its text has changed. */
class KeyTimesModule : Module() {
  private val pressed = ConcurrentLinkedDeque<Pressed>()

  private fun hear(event: KeyEvent) {
    // A field doesn't tell that nothing could be deleted. The keyboard on the screen does that by itself.
    val focused = appContext.currentActivity?.currentFocus
    val isRealKey = event.device?.isVirtual == false
    if (event.keyCode == KeyEvent.KEYCODE_DEL && isRealKey && (focused as? EditText)?.text?.isEmpty() == true)
      sendEvent(EMPTY_BACKSPACE)
    val isReturn = event.keyCode == KeyEvent.KEYCODE_ENTER || event.keyCode == KeyEvent.KEYCODE_NUMPAD_ENTER
    val key = event.unicodeChar
    if (!isReturn && key <= 0) return
    pressed.add(Pressed(if (isReturn) RETURN else String(Character.toChars(key)), event.eventTime))
    while (pressed.size > MOST) pressed.poll()
  }

  private fun listen() {
    val window = appContext.currentActivity?.window ?: return
    val callback = window.callback ?: return
    if (callback !is Listening) window.callback = Listening(callback, ::hear)
  }

  override fun definition() = ModuleDefinition {
    Name("KeyTimes")

    Events(EMPTY_BACKSPACE)

    OnActivityEntersForeground { listen() }

    // What was inserted without a key has come now.
    Function("pressedAt") { text: String ->
      val found = pressed.firstOrNull { it.text == text }
      while (found != null && pressed.poll() !== found) continue
      (found?.at ?: SystemClock.uptimeMillis()).toDouble()
    }
  }
}
