package tr.nuv.http

import okhttp3.Call
import okhttp3.Connection
import okhttp3.EventListener
import okhttp3.Interceptor
import okhttp3.OkHttpClient
import okhttp3.Protocol
import okhttp3.RequestBody
import okhttp3.Response
import okio.BufferedSink
import java.io.IOException
import java.net.InetSocketAddress
import java.net.Proxy
import java.net.Socket
import java.net.SocketTimeoutException

/**
 * When a connection closes before the answer's first byte, nobody knows whether the server has done what it was sent.
 * OkHttp sends it again, and a cash slip is stored twice. Here it ends as an answer that never came, and the app asks
 * the server. What has no body, and what never reached a connection, is tried again as ever.
 */
internal fun OkHttpClient.Builder.sendingOnce(): OkHttpClient.Builder =
  addInterceptor(BodiesOnce).eventListenerFactory { KeptConnections() }

private object BodiesOnce : Interceptor {
  override fun intercept(chain: Interceptor.Chain): Response {
    val request = chain.request()
    val body = request.body ?: return chain.proceed(request)
    return chain.proceed(request.newBuilder().method(request.method, OnceBody(body)).build())
  }
}

private class OnceBody(private val body: RequestBody) : RequestBody() {
  override fun contentType() = body.contentType()
  override fun contentLength() = body.contentLength()
  override fun isDuplex() = body.isDuplex()
  override fun isOneShot() = true
  override fun writeTo(sink: BufferedSink) = body.writeTo(sink)
}

/**
 * Many servers close a connection after a few idle seconds, and OkHttp looks for that only after ten. So that a body
 * isn't sent into a closed one, and lost, it is looked at whenever it is used again: OkHttp then opens another.
 */
private class KeptConnections : EventListener() {
  private var isNew = false

  override fun connectEnd(
    call: Call,
    inetSocketAddress: InetSocketAddress,
    proxy: Proxy,
    protocol: Protocol?,
  ) {
    isNew = true
  }

  override fun connectionAcquired(call: Call, connection: Connection) {
    // HTTP/2 always listens, and knows it by itself.
    val isKept = !isNew && connection.protocol() in listOf(Protocol.HTTP_1_0, Protocol.HTTP_1_1)
    isNew = false
    if (isKept && hasEnded(connection.socket())) connection.socket().close()
  }

  /** Nothing may come while nothing was asked: neither the end nor a byte. */
  private fun hasEnded(socket: Socket): Boolean =
    try {
      val before = socket.soTimeout
      socket.soTimeout = 1
      try {
        socket.getInputStream().read()
        true
      } catch (_: SocketTimeoutException) {
        false
      } finally {
        socket.soTimeout = before
      }
    } catch (_: IOException) {
      true
    }
}
