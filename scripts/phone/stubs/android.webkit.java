package android.webkit;

import androidx.annotation.*;

public class MimeTypeMap {
  public static native MimeTypeMap getSingleton();
  public native @Nullable String getMimeTypeFromExtension(String extension);
  public native @Nullable String getExtensionFromMimeType(String type);
}
