package android.annotation;

public @interface SuppressLint { String[] value(); }

public @interface TargetApi { int value(); }
