export const isHasNetwork = async (): Promise<boolean> => navigator.onLine !== false;

/** Browsers open such a connection anew, and send all that was on it once more. */
export const systemMayResend: boolean = true;

/** A browser keeps the cause to itself. It only lets a page find out whether anything answers there. */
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
