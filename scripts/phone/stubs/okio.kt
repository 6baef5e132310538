package okio

import java.io.Closeable
import java.nio.channels.WritableByteChannel

interface Sink : Closeable {
  fun write(source: Buffer, byteCount: Long)
  fun flush()
}

interface BufferedSink : Sink, WritableByteChannel {
  val buffer: Buffer
  fun write(source: ByteArray): BufferedSink
  fun writeUtf8(string: String): BufferedSink
}

abstract class Buffer : BufferedSink {
  abstract val size: Long
}
