package tr.nuv.terminal

import android.content.Intent
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.CodedException
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Hands a sale to the payment app of the device, and what it answered to whoever asks, now or after a restart. */
class PaymentTerminalModule : Module() {
  @Volatile
  private var isInFront = true

  override fun definition() = ModuleDefinition {
    Name("PaymentTerminal")

    OnActivityEntersForeground { isInFront = true }

    OnActivityEntersBackground { isInFront = false }

    AsyncFunction("sell") { packageId: String, id: String, message: String, promise: Promise ->
      // Android opens nothing for an app that was left, and doesn't say so.
      if (!isInFront) throw notStarted()
      val activity = appContext.throwingActivity
      waiting[id] = promise
      activity.startActivity(
        Intent(activity, SaleActivity::class.java)
          .putExtra("package", packageId)
          .putExtra("id", id)
          .putExtra("message", message)
      )
    }

    AsyncFunction("answer") { id: String -> answers(appContext.throwingActivity).getString(id, null) }

    AsyncFunction("forget") { id: String ->
      val all = answers(appContext.throwingActivity)
      // Earlier releases have left theirs. A sale's id is the moment it began.
      val old = all.all.keys.filter { (it.toLongOrNull() ?: 0) < System.currentTimeMillis() - OLD_MS }
      val edit = all.edit().remove(id)
      old.forEach { edit.remove(it) }
      edit.commit()
    }
  }

  companion object {
    private const val OLD_MS = 30L * 24 * 60 * 60 * 1000

    private fun notStarted() = CodedException("ERR_NO_TERMINAL", "Ödeme uygulaması açılamadı.", null)

    private val waiting = mutableMapOf<String?, Promise>()

    /** What comes first counts. Without a text nobody knows whether money was taken. */
    fun finished(id: String?, text: String?, started: Boolean) {
      val promise = waiting.remove(id) ?: return
      if (started) promise.resolve(text)
      else promise.reject(notStarted())
    }
  }
}
