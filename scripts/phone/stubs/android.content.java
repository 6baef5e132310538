package android.content;

import android.content.pm.*;
import android.database.Cursor;
import android.net.Uri;
import android.os.*;
import androidx.annotation.*;
import java.io.*;
import java.util.*;

public abstract class Context {
  public static final int MODE_PRIVATE = 0;
  public static final String BLUETOOTH_SERVICE = "bluetooth";
  public abstract Context getApplicationContext();
  public abstract ContentResolver getContentResolver();
  public abstract PackageManager getPackageManager();
  public abstract String getPackageName();
  public abstract File getCacheDir();
  public abstract File getFilesDir();
  public abstract @Nullable File getExternalFilesDir(@Nullable String type);
  public abstract SharedPreferences getSharedPreferences(String name, int mode);
  public abstract Object getSystemService(@NonNull String name);
  public final native <T> T getSystemService(@NonNull Class<T> service);
  public final native @NonNull String getString(int id);
  public abstract void startActivity(Intent intent);
  public abstract void startActivity(Intent intent, @Nullable Bundle options);
  public abstract void sendBroadcast(Intent intent);
  public abstract @Nullable Intent registerReceiver(@Nullable BroadcastReceiver receiver, IntentFilter filter);
  public abstract void unregisterReceiver(BroadcastReceiver receiver);
  public abstract int checkSelfPermission(@NonNull String permission);
}

public class ContextWrapper extends Context {
  public ContextWrapper(Context base) {}
  public native Context getBaseContext();
  public native Context getApplicationContext();
  public native ContentResolver getContentResolver();
  public native PackageManager getPackageManager();
  public native String getPackageName();
  public native File getCacheDir();
  public native File getFilesDir();
  public native @Nullable File getExternalFilesDir(@Nullable String type);
  public native SharedPreferences getSharedPreferences(String name, int mode);
  public native Object getSystemService(@NonNull String name);
  public native void startActivity(Intent intent);
  public native void startActivity(Intent intent, @Nullable Bundle options);
  public native void sendBroadcast(Intent intent);
  public native @Nullable Intent registerReceiver(@Nullable BroadcastReceiver receiver, IntentFilter filter);
  public native void unregisterReceiver(BroadcastReceiver receiver);
  public native int checkSelfPermission(@NonNull String permission);
}

public abstract class BroadcastReceiver {
  public abstract void onReceive(Context context, Intent intent);
}

public class IntentFilter {
  public IntentFilter() {}
  public IntentFilter(String action) {}
  public final native void addAction(String action);
}

public class ActivityNotFoundException extends RuntimeException {
  public ActivityNotFoundException() {}
  public ActivityNotFoundException(String name) {}
}

public final class ComponentName implements Parcelable {
  public ComponentName(@NonNull String packageName, @NonNull String className) {}
  public ComponentName(@NonNull Context context, @NonNull Class<?> type) {}
  public native @NonNull String getPackageName();
  public native @NonNull String getClassName();
}

public class Intent implements Parcelable {
  public static final String ACTION_VIEW = "android.intent.action.VIEW";
  public static final String ACTION_SEND = "android.intent.action.SEND";
  public static final String ACTION_SENDTO = "android.intent.action.SENDTO";
  public static final String ACTION_DIAL = "android.intent.action.DIAL";
  public static final String EXTRA_TEXT = "android.intent.extra.TEXT";
  public static final String EXTRA_STREAM = "android.intent.extra.STREAM";
  public static final int FLAG_ACTIVITY_NEW_TASK = 0x10000000;
  public static final int FLAG_GRANT_READ_URI_PERMISSION = 1;
  public Intent() {}
  public Intent(Intent other) {}
  public Intent(String action) {}
  public Intent(String action, Uri data) {}
  public Intent(Context context, Class<?> type) {}
  public static native Intent createChooser(Intent target, CharSequence title);
  public native @Nullable String getAction();
  public native @Nullable Uri getData();
  public native @Nullable String getType();
  public native @Nullable Bundle getExtras();
  public native boolean hasExtra(String name);
  public native @Nullable String getStringExtra(String name);
  public native boolean getBooleanExtra(String name, boolean other);
  public native int getIntExtra(String name, int other);
  public native long getLongExtra(String name, long other);
  public native @NonNull Intent setAction(@Nullable String action);
  public native @NonNull Intent setData(@Nullable Uri data);
  public native @NonNull Intent setType(@Nullable String type);
  public native @NonNull Intent setDataAndType(@Nullable Uri data, @Nullable String type);
  public native @NonNull Intent setPackage(@Nullable String packageName);
  public native @NonNull Intent setClassName(@NonNull String packageName, @NonNull String className);
  public native @NonNull Intent setFlags(int flags);
  public native @NonNull Intent addFlags(int flags);
  public native @NonNull Intent addCategory(String category);
  public native @NonNull Intent putExtra(String name, boolean value);
  public native @NonNull Intent putExtra(String name, int value);
  public native @NonNull Intent putExtra(String name, long value);
  public native @NonNull Intent putExtra(String name, @Nullable String value);
  public native @NonNull Intent putExtra(String name, @Nullable Parcelable value);
  public native @NonNull Intent putExtra(String name, @Nullable Bundle value);
}

public interface SharedPreferences {
  Map<String, ?> getAll();
  boolean contains(String key);
  @Nullable String getString(String key, @Nullable String other);
  boolean getBoolean(String key, boolean other);
  int getInt(String key, int other);
  long getLong(String key, long other);
  Editor edit();
  interface Editor {
    Editor putString(String key, @Nullable String value);
    Editor putBoolean(String key, boolean value);
    Editor putInt(String key, int value);
    Editor putLong(String key, long value);
    Editor remove(String key);
    Editor clear();
    boolean commit();
    void apply();
  }
}

public final class ContentValues implements Parcelable {
  public ContentValues() {}
  public ContentValues(int size) {}
  public native void put(String key, String value);
  public native void put(String key, Integer value);
  public native void put(String key, Long value);
  public native void put(String key, Boolean value);
  public native void putNull(String key);
  public native void clear();
}

public abstract class ContentResolver {
  public final native @Nullable Uri insert(@NonNull Uri address, @Nullable ContentValues values);
  public final native int update(@NonNull Uri address, @Nullable ContentValues values, @Nullable String where, @Nullable String[] args);
  public final native int delete(@NonNull Uri address, @Nullable String where, @Nullable String[] args);
  public final native @Nullable Cursor query(@NonNull Uri address, @Nullable String[] columns, @Nullable String where, @Nullable String[] args, @Nullable String order);
  public final native @Nullable InputStream openInputStream(@NonNull Uri address) throws FileNotFoundException;
  public final native @Nullable OutputStream openOutputStream(@NonNull Uri address) throws FileNotFoundException;
  public final native @Nullable OutputStream openOutputStream(@NonNull Uri address, @NonNull String mode) throws FileNotFoundException;
  public final native @Nullable String getType(@NonNull Uri address);
}
