package android.app;

import android.content.*;
import android.os.Bundle;
import android.view.View;
import androidx.annotation.*;

public class Application extends ContextWrapper {
  public Application() { super(null); }
  public native void onCreate();
}

public class Activity extends ContextWrapper {
  public static final int RESULT_CANCELED = 0;
  public static final int RESULT_OK = -1;
  public Activity() { super(null); }
  public native @Nullable View getCurrentFocus();
  protected native void onCreate(@Nullable Bundle state);
  protected native void onStart();
  protected native void onResume();
  protected native void onPause();
  protected native void onStop();
  protected native void onDestroy();
  protected native void onSaveInstanceState(@NonNull Bundle state);
  protected native void onNewIntent(Intent intent);
  protected native void onActivityResult(int code, int result, @Nullable Intent data);
  public native Intent getIntent();
  public native android.view.Window getWindow();
  public native void setIntent(Intent intent);
  public final native Application getApplication();
  public native void startActivityForResult(Intent intent, int code);
  public final native void setResult(int result);
  public final native void setResult(int result, Intent data);
  public native void finish();
  public native boolean isFinishing();
  public native boolean isDestroyed();
  public native boolean isTaskRoot();
  public final native void runOnUiThread(Runnable run);
}
