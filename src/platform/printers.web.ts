import { decodeBytes } from './codePages';
import { canShowPdf, files } from './files.web';
import type { PrinterDevice } from './printers';

/**
 * A page reaches neither a Bluetooth printer nor one in the network. What would be sent there appears on a sheet of
 * paper above the page, byte by byte as it comes, with the control characters in sight.
 */
let printoutElement: HTMLElement | undefined;
const CONTROL_NAMES: Record<string, string> = {
  '\x1b': 'ESC',
  '\x0f': 'SI',
  '\f': 'FF',
  '\r': 'CR',
  '\t': 'TAB',
};
let printedBytes = new Uint8Array();

function showPrintout(printerName: string, bytes: Uint8Array): void {
  if (!printoutElement?.isConnected) {
    printedBytes = new Uint8Array();
    const dialog = document.createElement('dialog');
    dialog.setAttribute('aria-label', printerName);
    dialog.style.cssText =
      'position:fixed;inset:5% 5% auto;width:90%;max-height:80%;overflow:auto;box-sizing:border-box;z-index:9999;' +
      'border:1px solid #7c8ca0;padding:12px;background:#fffef5;color:#1c2733';
    const close = document.createElement('button');
    close.textContent = `${printerName}: Kapat`;
    close.style.cssText = 'min-height:48px;width:100%;font-size:16px';
    close.onclick = () => dialog.remove();
    // Escape closes the sheet and not the screen below it.
    dialog.onkeydown = event => {
      if (event.key !== 'Escape') return;
      event.stopPropagation();
      dialog.remove();
    };
    printoutElement = document.createElement('pre');
    printoutElement.style.cssText = 'font:bold 10px monospace;margin:12px 0 0';
    dialog.append(close, printoutElement);
    document.body.append(dialog);
    dialog.show();
  }
  const all = new Uint8Array(printedBytes.length + bytes.length);
  all.set(printedBytes);
  all.set(bytes, printedBytes.length);
  printedBytes = all;
  const plain = decodeBytes(all, 857);
  const text = plain.includes('WINDOWS-1254') ? decodeBytes(all, 1254) : plain;
  // Control characters are shown by their names: few fonts have signs for them.
  printoutElement!.textContent = text.replace(
    /(?!\n)\p{Cc}/gu,
    sign => `‹${CONTROL_NAMES[sign] ?? sign.charCodeAt(0)}›`,
  );
}

const BROWSER_PRINTER: PrinterDevice = { id: 'browser', name: 'Tarayıcı Yazıcısı' };
let isConnected = false;

export const bluetoothPrinter = {
  isSupported: true,
  requestPermissions: async (_title: string, _message: string, _buttons: [string, string, string]) => true,
  fetchPairedDevices: async () => [BROWSER_PRINTER],
  async connect(_id: string) {
    isConnected = true;
  },
  async disconnect() {
    isConnected = false;
  },
  isConnected: async () => isConnected,
  async print(bytes: Uint8Array) {
    showPrintout(BROWSER_PRINTER.name, bytes);
  },
};

export async function sendToNetworkPrinter(host: string, port: number, bytes: Uint8Array): Promise<void> {
  showPrintout(`${host}:${port}`, bytes);
}

/** In a frame of its own, so that only the document is printed. */
function printInFrame(setContent: (frame: HTMLIFrameElement) => void): Promise<void> {
  return new Promise((resolve, reject) => {
    const frame = document.createElement('iframe');
    frame.style.cssText = 'position:fixed;width:0;height:0;border:0';
    frame.onload = () => {
      try {
        frame.contentWindow!.focus();
        frame.contentWindow!.print();
        resolve();
      } catch (error) {
        reject(error);
      }
      // The print window still reads from the frame after the call has returned.
      setTimeout(() => frame.remove(), 600_000);
    };
    setContent(frame);
    document.body.append(frame);
  });
}

export async function printPdf(path: string): Promise<void> {
  // It would print an empty sheet, or but the first one. What opens the file prints it, too.
  if (!canShowPdf()) return files.preview(path, 'application/pdf');
  const reply = await fetch(`data:application/pdf;base64,${await files.readBase64(path)}`);
  const address = URL.createObjectURL(await reply.blob());
  await printInFrame(frame => {
    frame.src = address;
  });
}

export const printHtml = (html: string): Promise<void> =>
  printInFrame(frame => {
    frame.srcdoc = html;
  });
