package okhttp3

import okio.BufferedSink
import java.io.Closeable
import java.io.IOException
import java.net.InetAddress
import java.net.InetSocketAddress
import java.net.Proxy
import java.net.Socket
import java.util.concurrent.TimeUnit

class HttpUrl(val scheme: String, val host: String, val port: Int)

class MediaType(val type: String, val subtype: String)

class Headers(val size: Int) {
  operator fun get(name: String): String? = null
}

enum class Protocol { HTTP_1_0, HTTP_1_1, SPDY_3, HTTP_2, H2_PRIOR_KNOWLEDGE, QUIC }

abstract class RequestBody {
  abstract fun contentType(): MediaType?
  open fun contentLength(): Long = -1
  abstract fun writeTo(sink: BufferedSink)
  open fun isDuplex(): Boolean = false
  open fun isOneShot(): Boolean = false
}

abstract class Request(val url: HttpUrl, val method: String, val headers: Headers, val body: RequestBody?) {
  abstract fun header(name: String): String?
  abstract fun newBuilder(): Builder
  abstract class Builder {
    abstract fun header(name: String, value: String): Builder
    abstract fun addHeader(name: String, value: String): Builder
    abstract fun removeHeader(name: String): Builder
    abstract fun method(method: String, body: RequestBody?): Builder
    abstract fun build(): Request
  }
}

abstract class ResponseBody : Closeable {
  abstract fun contentLength(): Long
}

abstract class Response(
  val request: Request,
  val protocol: Protocol,
  val message: String,
  val code: Int,
  val headers: Headers,
  val body: ResponseBody?,
) : Closeable {
  abstract val isSuccessful: Boolean
}

interface Call : Cloneable {
  fun request(): Request
  fun execute(): Response
  fun cancel()
  fun isCanceled(): Boolean
  fun interface Factory {
    fun newCall(request: Request): Call
  }
}

interface Connection {
  fun socket(): Socket
  fun protocol(): Protocol
}

fun interface Interceptor {
  fun intercept(chain: Chain): Response
  interface Chain {
    fun request(): Request
    fun proceed(request: Request): Response
    fun connection(): Connection?
    fun call(): Call
  }
}

abstract class EventListener {
  open fun callStart(call: Call) {}
  open fun dnsStart(call: Call, domainName: String) {}
  open fun dnsEnd(call: Call, domainName: String, inetAddressList: List<@JvmSuppressWildcards InetAddress>) {}
  open fun connectStart(call: Call, inetSocketAddress: InetSocketAddress, proxy: Proxy) {}
  open fun connectEnd(call: Call, inetSocketAddress: InetSocketAddress, proxy: Proxy, protocol: Protocol?) {}
  open fun connectFailed(
    call: Call,
    inetSocketAddress: InetSocketAddress,
    proxy: Proxy,
    protocol: Protocol?,
    ioe: IOException,
  ) {}
  open fun connectionAcquired(call: Call, connection: Connection) {}
  open fun connectionReleased(call: Call, connection: Connection) {}
  open fun requestHeadersStart(call: Call) {}
  open fun requestHeadersEnd(call: Call, request: Request) {}
  open fun requestBodyStart(call: Call) {}
  open fun requestBodyEnd(call: Call, byteCount: Long) {}
  open fun requestFailed(call: Call, ioe: IOException) {}
  open fun responseHeadersStart(call: Call) {}
  open fun responseHeadersEnd(call: Call, response: Response) {}
  open fun responseFailed(call: Call, ioe: IOException) {}
  open fun callEnd(call: Call) {}
  open fun callFailed(call: Call, ioe: IOException) {}
  open fun canceled(call: Call) {}
  fun interface Factory {
    fun create(call: Call): EventListener
  }
}

abstract class OkHttpClient : Call.Factory {
  abstract fun newBuilder(): Builder
  abstract class Builder {
    abstract fun addInterceptor(interceptor: Interceptor): Builder
    abstract fun addNetworkInterceptor(interceptor: Interceptor): Builder
    abstract fun eventListener(eventListener: EventListener): Builder
    abstract fun eventListenerFactory(eventListenerFactory: EventListener.Factory): Builder
    abstract fun retryOnConnectionFailure(retryOnConnectionFailure: Boolean): Builder
    abstract fun connectTimeout(timeout: Long, unit: TimeUnit): Builder
    abstract fun readTimeout(timeout: Long, unit: TimeUnit): Builder
    abstract fun writeTimeout(timeout: Long, unit: TimeUnit): Builder
    abstract fun build(): OkHttpClient
  }
}
