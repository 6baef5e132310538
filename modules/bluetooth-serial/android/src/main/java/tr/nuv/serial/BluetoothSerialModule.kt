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
  private var socket: BluetoothSocket? = null

  private val adapter: BluetoothAdapter
    get() {
      val manager = appContext.reactContext?.getSystemService(Context.BLUETOOTH_SERVICE) as? BluetoothManager
      return manager?.adapter ?: throw IOException("Bluetooth yok. ")
    }

  private fun close() {
    try {
      socket?.close()
    } catch (_: IOException) {
    }
    socket = null
  }

  override fun definition() = ModuleDefinition {
    Name("BluetoothSerial")

    AsyncFunction("paired") {
      adapter.bondedDevices.map { mapOf("id" to it.address, "name" to (it.name ?: it.address)) }
    }

    AsyncFunction("connect") { id: String ->
      close()
      val next = adapter.getRemoteDevice(id).createRfcommSocketToServiceRecord(SERIAL_PORT)
      try {
        next.connect()
      } catch (error: IOException) {
        next.close()
        throw error
      }
      socket = next
    }

    AsyncFunction("disconnect") { close() }

    AsyncFunction("isConnected") { socket?.isConnected == true }

    AsyncFunction("write") { base64: String ->
      val out = socket?.outputStream ?: throw IOException("Bağlantı yok. ")
      out.write(Base64.decode(base64, Base64.DEFAULT))
      out.flush()
    }

    OnDestroy { close() }
  }
}
