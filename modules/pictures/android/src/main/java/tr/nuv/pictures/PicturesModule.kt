package tr.nuv.pictures

import android.graphics.Bitmap
import android.graphics.Canvas
import android.graphics.Color
import android.graphics.PorterDuff
import android.util.Base64
import expo.modules.kotlin.modules.Module
import expo.modules.kotlin.modules.ModuleDefinition
import expo.modules.kotlin.sharedobjects.SharedRef
import java.io.ByteArrayOutputStream

/** A JPEG knows no transparency, and Android makes black of it. Here it becomes white, as on paper. */
class PicturesModule : Module() {
  override fun definition() = ModuleDefinition {
    Name("Pictures")

    AsyncFunction("jpeg") { picture: SharedRef<Bitmap>, quality: Int ->
      val page = picture.ref.copy(Bitmap.Config.ARGB_8888, true)
      Canvas(page).drawColor(Color.WHITE, PorterDuff.Mode.DST_OVER)
      val file = ByteArrayOutputStream()
      page.compress(Bitmap.CompressFormat.JPEG, quality, file)
      page.recycle()
      Base64.encodeToString(file.toByteArray(), Base64.NO_WRAP)
    }.runOnQueue(appContext.backgroundCoroutineScope)
  }
}
