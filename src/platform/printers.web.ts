import { decodeBytes } from './codePages';
import { canShowPdf, files } from './files.web';
import type { PrinterDevice } from './printers';

/** The dialog that shows what a Bluetooth or network printer would get. */
let printoutElement: HTMLElement | undefined;
const CONTROL_NAMES: Record<string, string> = {
  '\x1b': 'ESC',
  '\x0f': 'SI',
  '\f': 'FF',
  '\r': 'CR',
  '\t': 'TAB',
};
let printedBytes = new Uint8Array();

/**
 * Adds bytes to the printout that is shown above the page, opening it if it is closed. Doesn't wait until the user
 * closes it. Control characters are shown by name.
 */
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
    // Escape closes the printout and not the screen below it.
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
  printoutElement!.textContent = text.replace(
    /(?!\n)\p{Cc}/gu,
    sign => `‹${CONTROL_NAMES[sign] ?? sign.charCodeAt(0)}›`,
  );
}

const BROWSER_PRINTER: PrinterDevice = { id: 'browser', name: 'Tarayıcı Yazıcısı' };
let isConnected = false;

/** Shows what would be printed on a Bluetooth printer, to try it out. */
const testPrinter = {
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

/** Finds no printer and rejects every connection: browsers can't reach a Bluetooth printer. */
const noPrinter: typeof testPrinter = {
  isSupported: false,
  requestPermissions: async () => true,
  fetchPairedDevices: async () => [],
  connect: async () => {
    throw new Error('Bluetooth yok. ');
  },
  disconnect: async () => {},
  isConnected: async () => false,
  print: async () => {
    throw new Error('Bluetooth yok. ');
  },
};

export const bluetoothPrinter = process.env.EXPO_PUBLIC_TEST_TOOLS ? testPrinter : noPrinter;

/** Rejects, as a browser can't reach a printer in the network. A test build shows the bytes on the page instead. */
export async function sendToNetworkPrinter(host: string, port: number, bytes: Uint8Array): Promise<void> {
  if (!process.env.EXPO_PUBLIC_TEST_TOOLS) throw new Error('no network printer');
  showPrintout(`${host}:${port}`, bytes);
}

/**
 * Opens the browser's print dialog for a document in a hidden frame, so that the page around it isn't printed.
 * `setContent` loads the document into the frame. Doesn't tell whether the user prints it.
 */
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

/**
 * Opens the browser's print dialog for a PDF file; doesn't tell whether the user prints it. Where the browser can't
 * show PDFs, downloads the file instead.
 */
export async function printPdf(path: string): Promise<void> {
  // Such a browser would print an empty sheet, or only the first one. The program that opens the file can print it.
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
