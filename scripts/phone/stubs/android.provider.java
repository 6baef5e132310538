package android.provider;

import android.net.Uri;

public interface BaseColumns {
  String _ID = "_id";
}

public final class MediaStore {
  public static final String VOLUME_EXTERNAL_PRIMARY = "external_primary";
  public interface MediaColumns extends BaseColumns {
    String DISPLAY_NAME = "_display_name";
    String IS_PENDING = "is_pending";
    String MIME_TYPE = "mime_type";
    String RELATIVE_PATH = "relative_path";
    String SIZE = "_size";
  }
  public interface DownloadColumns extends MediaColumns {}
  public static final class Downloads implements DownloadColumns {
    public static final Uri EXTERNAL_CONTENT_URI = null;
    public static native Uri getContentUri(String volume);
  }
}
