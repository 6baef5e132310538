package android.view;

import androidx.annotation.*;
import java.util.List;

public interface Menu {}

public final class KeyboardShortcutGroup {}

public class KeyEvent {
  public static final int ACTION_DOWN = 0;
  public static final int KEYCODE_ENTER = 66;
  public static final int KEYCODE_DEL = 67;
  public static final int KEYCODE_NUMPAD_ENTER = 160;
  public final native int getAction();
  public final native int getKeyCode();
  public final native long getEventTime();
  public native int getUnicodeChar();
  public final native @Nullable InputDevice getDevice();
}

public final class InputDevice {
  public native boolean isVirtual();
}

public class View {}

public abstract class Window {
  public native void setCallback(@Nullable Callback callback);
  public final native @Nullable Callback getCallback();

  public interface Callback {
    boolean dispatchKeyEvent(KeyEvent event);
    default void onProvideKeyboardShortcuts(List<KeyboardShortcutGroup> data, @Nullable Menu menu, int deviceId) {}
    default void onPointerCaptureChanged(boolean hasCapture) {}
  }
}
