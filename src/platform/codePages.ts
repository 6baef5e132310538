/** The characters of bytes 128 to 255, by code page; \ufffd for bytes that mean nothing there. */
const UPPER_HALF = {
  /** In which the server writes reports for character printers. */
  857:
    'ÇüéâäàåçêëèïîıÄÅÉæÆôöòûùİÖÜø£ØŞşáíóúñÑĞğ¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤' +
    'ºªÊËÈ\ufffdÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµ\ufffd×ÚÛÙìÿ¯´\u00ad±\ufffd¾¶§÷¸°¨·¹³²■\u00a0',
  /** Windows, Turkish. */
  1254:
    '€\ufffd‚ƒ„…†‡ˆ‰Š‹Œ\ufffd\ufffd\ufffd\ufffd‘’“”•–—˜™š›œ\ufffd\ufffdŸ' +
    '\u00a0¡¢£¤¥¦§¨©ª«¬\u00ad®¯°±²³´µ¶·¸¹º»¼½¾¿ÀÁÂÃÄÅÆÇÈÉÊËÌÍÎÏĞÑÒÓÔÕÖ×ØÙÚÛÜİŞßàáâãäåæçèéêëìíîïğñòóôõö÷øùúûüışÿ',
};
export type CodePage = keyof typeof UPPER_HALF;

export function fromBase64(base64: string): Uint8Array<ArrayBuffer> {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let at = 0; at < text.length; at++) bytes[at] = text.charCodeAt(at);
  return bytes;
}

/** Returns a text with one character per byte, whose code is that byte. */
function bytesToCharacters(bytes: Uint8Array): string {
  const parts: string[] = [];
  // In pieces, because a call takes only a limited number of arguments.
  for (let at = 0; at < bytes.length; at += 8192)
    parts.push(String.fromCharCode(...bytes.subarray(at, at + 8192)));
  return parts.join('');
}

export const toBase64 = (bytes: Uint8Array): string => btoa(bytesToCharacters(bytes));

export const decodeBytes = (bytes: Uint8Array, page: CodePage): string =>
  bytesToCharacters(bytes).replace(/[\x80-\xff]/g, letter => UPPER_HALF[page][letter.charCodeAt(0) - 128]!);

/** Characters that the code page lacks become "?". */
export function encodeBytes(text: string, page: CodePage): Uint8Array {
  const codes = new Map([...UPPER_HALF[page]].map((character, at) => [character, at + 128]));
  codes.delete('\ufffd');
  return Uint8Array.from([...text], character => {
    const code = character.codePointAt(0)!;
    return code < 128 ? code : (codes.get(character) ?? 63);
  });
}
