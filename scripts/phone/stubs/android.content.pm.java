package android.content.pm;

import android.content.Intent;
import androidx.annotation.*;

public abstract class PackageManager {
  public static final int PERMISSION_GRANTED = 0;
  public static final int PERMISSION_DENIED = -1;
  public abstract @Nullable Intent getLaunchIntentForPackage(@NonNull String packageName);
}
