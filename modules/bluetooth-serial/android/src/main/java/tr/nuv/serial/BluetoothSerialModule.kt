package tr.nuv.serial

import android.annotation.SuppressLint
import android.bluetooth.BluetoothAdapter
import android.bluetooth.BluetoothManager
import android.bluetooth.BluetoothSocket
import android.content.Context
import android.util.Base64
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.IOException
import java.util.UUID

/** The serial port profile, which printers speak. */
private val SERIAL_PORT = UUID.fromString("00001101-0000-1000-8000-00805F9B34FB")

/** One connection to a paired printer; it outlives the screen that opened it. The app asks for the permissions. */
@SuppressLint("MissingPermission")
class BluetoothSerialModule : Module() {
  /** Also while it is being opened: closing it is the only way to end what waits for the printer. */
  @Volatile
  private var socket: BluetoothSocket? = null

  private val adapter: BluetoothAdapter
    get() {
      val manager = appContext.reactContext?.getSystemService(Context.BLUETOOTH_SERVICE) as? BluetoothManager
      return manager?.adapter ?: throw IOException("Bluetooth yok. ")
    }

  private fun close(one: BluetoothSocket? = socket) {
    try {
      one?.close()
    } catch (_: IOException) {
    }
    if (socket === one) socket = null
  }

  override fun definition() = ModuleDefinition {
    Name("BluetoothSerial")

    // A printer without paper takes nothing, for as long as it likes. On the usual queue, server calls wait for it.
    val aside = appContext.backgroundCoroutineScope

    AsyncFunction("paired") {
      adapter.bondedDevices.map { mapOf("id" to it.address, "name" to (it.name ?: it.address)) }
    }

    AsyncFunction("connect") { id: String ->
      close()
      val next = adapter.getRemoteDevice(id).createRfcommSocketToServiceRecord(SERIAL_PORT)
      socket = next
      try {
        next.connect()
      } catch (error: Exception) {
        close(next)
        throw error
      }
    }.runOnQueue(aside)

    AsyncFunction("disconnect") { close() }.runOnQueue(aside)

    AsyncFunction("isConnected") { socket?.isConnected == true }

    AsyncFunction("write") { base64: String ->
      val out = socket?.outputStream ?: throw IOException("Bağlantı yok. ")
      out.write(Base64.decode(base64, Base64.DEFAULT))
      out.flush()
    }.runOnQueue(aside)

    OnDestroy { close() }
  }
}
