package android.os;

import androidx.annotation.*;
import java.io.*;
import java.util.*;

public interface Parcelable {}

public class BaseBundle {
  public native Set<String> keySet();
  public native boolean containsKey(String key);
  public native boolean isEmpty();
  public native @Nullable String getString(@Nullable String key);
  public native String getString(@Nullable String key, String other);
  public native boolean getBoolean(String key);
  public native boolean getBoolean(String key, boolean other);
  public native int getInt(String key);
  public native int getInt(String key, int other);
  public native long getLong(String key);
  public native long getLong(String key, long other);
  public native void putString(@Nullable String key, @Nullable String value);
  public native void putBoolean(@Nullable String key, boolean value);
  public native void putInt(@Nullable String key, int value);
  public native void putLong(@Nullable String key, long value);
}

public final class Bundle extends BaseBundle implements Parcelable {
  public static final Bundle EMPTY = null;
  public Bundle() {}
}

public class Build {
  public static final String MANUFACTURER = null;
  public static final String MODEL = null;
  public static class VERSION {
    public static final int SDK_INT = 0;
    public static final String RELEASE = null;
  }
  public static class VERSION_CODES {
    public static final int N = 24;
    public static final int O = 26;
    public static final int P = 28;
    public static final int Q = 29;
    public static final int R = 30;
    public static final int S = 31;
    public static final int TIRAMISU = 33;
    public static final int UPSIDE_DOWN_CAKE = 34;
    public static final int VANILLA_ICE_CREAM = 35;
  }
}

public class Environment {
  public static String DIRECTORY_DOWNLOADS = "Download";
  public static String DIRECTORY_DOCUMENTS = "Documents";
  public static String DIRECTORY_PICTURES = "Pictures";
  public static native File getExternalStorageDirectory();
  public static native File getExternalStoragePublicDirectory(String type);
}

public final class Looper {
  public static native Looper getMainLooper();
  public native void quit();
  public native void quitSafely();
}

public class Handler {
  public Handler(@NonNull Looper looper) {}
  public final native boolean post(@NonNull Runnable run);
  public final native boolean postDelayed(@NonNull Runnable run, long milliseconds);
  public final native void removeCallbacks(@NonNull Runnable run);
  public final native void removeCallbacksAndMessages(@Nullable Object token);
}

public class HandlerThread extends Thread {
  public HandlerThread(String name) {}
  public native Looper getLooper();
  public native boolean quit();
  public native boolean quitSafely();
}

public final class SystemClock {
  public static native long elapsedRealtime();
  public static native long uptimeMillis();
}
