package tr.nuv.downloads

import android.annotation.TargetApi
import android.content.ContentResolver
import android.content.ContentValues
import android.net.Uri
import android.os.Build
import android.provider.MediaStore
import android.util.Base64
import android.webkit.MimeTypeMap
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import java.io.IOException

/** The Download folder as Android 10 and later open it to apps: through the media store, which needs no permission. */
@TargetApi(Build.VERSION_CODES.Q)
class DownloadsModule : Module() {
  private val store: ContentResolver
    get() = appContext.reactContext?.contentResolver ?: throw IOException("no context")

  override fun definition() = ModuleDefinition {
    Name("Downloads")

    AsyncFunction("keep") { name: String, base64: String ->
      keep(name, Base64.decode(base64, Base64.DEFAULT))
    }.runOnQueue(appContext.backgroundCoroutineScope)
  }

  /** Gives the name of the new file: another one when there was a file of that name. */
  private fun keep(name: String, content: ByteArray): String {
    val ending = name.substringAfterLast('.', "").lowercase()
    val type = MimeTypeMap.getSingleton().getMimeTypeFromExtension(ending) ?: "application/octet-stream"
    val values = ContentValues()
    values.put(MediaStore.MediaColumns.DISPLAY_NAME, name)
    values.put(MediaStore.MediaColumns.MIME_TYPE, type)
    // Nobody sees half a file.
    values.put(MediaStore.MediaColumns.IS_PENDING, 1)
    val file = store.insert(MediaStore.Downloads.EXTERNAL_CONTENT_URI, values) ?: throw IOException("not made")
    try {
      val out = store.openOutputStream(file) ?: throw IOException("not opened")
      out.use { it.write(content) }
      val whole = ContentValues()
      whole.put(MediaStore.MediaColumns.IS_PENDING, 0)
      store.update(file, whole, null, null)
    } catch (error: Exception) {
      store.delete(file, null, null)
      throw error
    }
    return nameOf(file) ?: name
  }

  private fun nameOf(file: Uri): String? =
    store.query(file, arrayOf(MediaStore.MediaColumns.DISPLAY_NAME), null, null, null)?.use {
      if (it.moveToFirst()) it.getString(0) else null
    }
}
