package android.bluetooth;

import androidx.annotation.*;
import java.io.*;
import java.util.*;

public final class BluetoothManager {
  public native BluetoothAdapter getAdapter();
}

public final class BluetoothAdapter {
  public native boolean isEnabled();
  public native boolean cancelDiscovery();
  public native Set<BluetoothDevice> getBondedDevices();
  public native BluetoothDevice getRemoteDevice(String address);
}

public final class BluetoothDevice implements android.os.Parcelable {
  public static final String ACTION_ACL_DISCONNECTED = "android.bluetooth.device.action.ACL_DISCONNECTED";
  public native String getAddress();
  public native String getName();
  public native BluetoothSocket createRfcommSocketToServiceRecord(UUID id) throws IOException;
  public native BluetoothSocket createInsecureRfcommSocketToServiceRecord(UUID id) throws IOException;
}

public final class BluetoothSocket implements Closeable {
  public native void connect() throws IOException;
  public native void close() throws IOException;
  public native boolean isConnected();
  public native BluetoothDevice getRemoteDevice();
  public native InputStream getInputStream() throws IOException;
  public native OutputStream getOutputStream() throws IOException;
}
