package tr.nuv.terminal

import android.app.Activity
import android.content.ActivityNotFoundException
import android.content.Context
import android.content.Intent
import android.content.SharedPreferences
import android.os.Bundle

private const val ACTION = "pavopay.intent.action.complete.sale"
private const val SALE = 1

internal fun answers(context: Context): SharedPreferences =
  context.getSharedPreferences("payment-terminal", Context.MODE_PRIVATE)

/**
 * Stands between this app and the payment app. While money is being taken Android may end this app; the answer still
 * reaches this activity, which is made anew for it, and is written down before anybody else hears of it.
 */
class SaleActivity : Activity() {
  override fun onCreate(state: Bundle?) {
    super.onCreate(state)
    // Made anew: the payment app is already at work.
    if (state != null) return
    val sale = Intent(ACTION)
      .setPackage(intent.getStringExtra("package"))
      .setType("application/json")
      .putExtra(Intent.EXTRA_TEXT, intent.getStringExtra("message"))
    try {
      startActivityForResult(sale, SALE)
    } catch (_: ActivityNotFoundException) {
      end(null, started = false)
    }
  }

  @Deprecated("Deprecated in Java")
  override fun onActivityResult(code: Int, result: Int, data: Intent?) {
    val extras = data?.extras
    // The answer is the one text that is JSON, whatever the payment app calls it.
    val text = extras?.keySet()?.firstNotNullOfOrNull { name ->
      extras.getString(name)?.takeIf { it.trimStart().startsWith("{") }
    }
    end(text, started = true)
  }

  /** Whoever comes back by the app's icon closes this and the payment app, and with them the way of the answer. */
  override fun onDestroy() {
    super.onDestroy()
    if (isFinishing) PaymentTerminalModule.finished(intent.getStringExtra("id"), null, started = true)
  }

  private fun end(text: String?, started: Boolean) {
    val id = intent.getStringExtra("id")
    if (text != null) answers(this).edit().putString(id, text).commit()
    PaymentTerminalModule.finished(id, text, started)
    finish()
  }
}
