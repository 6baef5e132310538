package android.util;

public class Base64 {
  public static final int DEFAULT = 0;
  public static final int NO_WRAP = 2;
  public static native byte[] decode(String text, int flags);
  public static native byte[] decode(byte[] input, int flags);
  public static native String encodeToString(byte[] input, int flags);
}

public final class Log {
  public static native int d(String tag, String text);
  public static native int i(String tag, String text);
  public static native int w(String tag, String text);
  public static native int w(String tag, String text, Throwable error);
  public static native int e(String tag, String text);
  public static native int e(String tag, String text, Throwable error);
}
