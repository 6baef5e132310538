export const isHasNetwork = async (): Promise<boolean> => navigator.onLine !== false;

/** Browsers send a POST again when a connection that was kept open ends before the answer begins. */
export const systemMayResend: boolean = true;

/**
 * Returns in Turkish why the server can't be reached. Sends it a request to see whether anything answers, because a
 * browser doesn't tell a page the reason.
 */
export async function explainConnectionError(server: string, error: unknown): Promise<string> {
  if (location.protocol === 'https:' && server.startsWith('http:'))
    return 'https ile açılan sayfa http sunucusuna bağlanamaz.';
  const answers = await fetch(server, { mode: 'no-cors' }).then(
    () => true,
    () => false,
  );
  return answers
    ? `Yanıt geliyor, ama ${location.origin} için izin (CORS) içermiyor: ayarı eksik ya da başka bir sunucudan.`
    : `Bağlantı kurulamıyor: sunucu kapalı, adı yanlış ya da sertifikası geçersiz. (${error})`;
}
