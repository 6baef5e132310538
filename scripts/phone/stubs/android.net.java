package android.net;

import androidx.annotation.*;
import java.io.File;

public abstract class Uri implements android.os.Parcelable {
  public static final Uri EMPTY = null;
  public static native Uri parse(String text);
  public static native Uri fromFile(File file);
  public static native Uri withAppendedPath(Uri base, String segment);
  public static native String encode(String text);
  public static native String decode(String text);
  public abstract @Nullable String getScheme();
  public abstract @Nullable String getPath();
  public abstract @Nullable String getLastPathSegment();
  public abstract String toString();
}
