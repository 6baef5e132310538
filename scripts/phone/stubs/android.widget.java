package android.widget;

import android.view.View;
import androidx.annotation.*;

public class EditText extends View {
  public native @Nullable CharSequence getText();
}
