package android.graphics;

import java.io.OutputStream;

public final class Bitmap {
  public enum Config { ALPHA_8, RGB_565, ARGB_8888 }
  public enum CompressFormat { JPEG, PNG }
  public native Bitmap copy(Config config, boolean isMutable);
  public native boolean compress(CompressFormat format, int quality, OutputStream stream);
  public native void recycle();
}

public class Canvas {
  public Canvas(Bitmap bitmap) {}
  public native void drawColor(int color, PorterDuff.Mode mode);
}

public class Color {
  public static final int WHITE = -1;
}

public class PorterDuff {
  public enum Mode { SRC_OVER, DST_OVER }
}
