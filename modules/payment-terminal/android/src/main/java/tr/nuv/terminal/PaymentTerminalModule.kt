package tr.nuv.terminal

import android.content.Intent
import expo.modules.kotlin.Promise
import expo.modules.kotlin.exception.CodedException
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition

/** Hands a sale to the payment app of the device, and what it answered to whoever asks, now or after a restart. */
class PaymentTerminalModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("PaymentTerminal")

    AsyncFunction("sell") { packageId: String, id: String, message: String, promise: Promise ->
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
  }

  companion object {
    private val waiting = mutableMapOf<String?, Promise>()

    fun finished(id: String?, text: String?, started: Boolean) {
      val promise = waiting.remove(id) ?: return
      if (started) promise.resolve(text)
      else promise.reject(CodedException("ERR_NO_TERMINAL", "Ödeme uygulaması yok.", null))
    }
  }
}
