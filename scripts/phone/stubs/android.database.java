package android.database;

public interface Cursor extends java.io.Closeable {
  int getCount();
  boolean moveToFirst();
  boolean moveToNext();
  int getColumnIndex(String column);
  int getColumnIndexOrThrow(String column) throws IllegalArgumentException;
  String getString(int column);
  int getInt(int column);
  long getLong(int column);
  boolean isNull(int column);
  void close();
}
