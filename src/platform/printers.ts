import { requireOptionalNativeModule } from 'expo';
import { printAsync } from 'expo-print';
import { type Permission, PermissionsAndroid, Platform } from 'react-native';
import { toBase64 } from './codePages';
import { files } from './files';

export interface PrinterDevice {
  id: string;
  name: string;
}

/** The app's own module, see modules/bluetooth-serial. */
interface SerialModule {
  paired(): Promise<PrinterDevice[]>;
  connect(id: string): Promise<void>;
  disconnect(): Promise<void>;
  isConnected(): Promise<boolean>;
  write(base64: string): Promise<void>;
}
const module = requireOptionalNativeModule<SerialModule>('BluetoothSerial');
const requireModule = (): SerialModule => {
  if (!module) throw new Error('Bluetooth yok. ');
  return module;
};

const FROM_ANDROID_12 = 31;

/** A printer at the belt: one that is paired with the phone, over Bluetooth. */
export const bluetoothPrinter = {
  isSupported: Platform.OS === 'android',

  /** Searching, connecting and printing all need both permissions. */
  async requestPermissions(
    title: string,
    message: string,
    buttons: [string, string, string],
  ): Promise<boolean> {
    if (Number(Platform.Version) < FROM_ANDROID_12) return true;
    const [buttonPositive, buttonNegative, buttonNeutral] = buttons;
    const wanted: Permission[] = [
      PermissionsAndroid.PERMISSIONS.BLUETOOTH_CONNECT,
      PermissionsAndroid.PERMISSIONS.BLUETOOTH_SCAN,
    ];
    try {
      for (const one of wanted) {
        const rationale = { title, message, buttonPositive, buttonNegative, buttonNeutral };
        if ((await PermissionsAndroid.request(one, rationale)) !== 'granted') return false;
      }
      return true;
    } catch {
      return false;
    }
  },
  fetchPairedDevices: async () => requireModule().paired(),
  async connect(id: string): Promise<void> {
    await requireModule()
      .connect(id)
      .catch(error => {
        // The device says it in English, and for developers.
        console.debug('connect', error);
        throw new Error("Yazıcının ve Bluetooth'un açık olduğuna bakın. ");
      });
  },
  disconnect: async () => void (await module?.disconnect().catch(() => {})),
  isConnected: async () => !!(await module?.isConnected().catch(() => false)),
  print: async (bytes: Uint8Array) => requireModule().write(toBase64(bytes)),
};

const CONNECT_MS = 5000;
const WRITE_MS = 30_000;

/** A printer in the network. Resolves when it has taken all of it, and closes the connection either way. */
export async function sendToNetworkPrinter(host: string, port: number, bytes: Uint8Array): Promise<void> {
  // Asks for its native part as soon as it is loaded.
  const { default: TcpSocket } = await import('react-native-tcp-socket');
  await new Promise<void>((resolve, reject) => {
    const finish = (error?: Error) => {
      clearTimeout(timer);
      socket.destroy();
      if (error) reject(error);
      else resolve();
    };
    const onTimeout = () => finish(new Error('timeout'));
    let timer = setTimeout(onTimeout, CONNECT_MS);
    const socket = TcpSocket.createConnection({ host, port, connectTimeout: CONNECT_MS }, () => {
      clearTimeout(timer);
      timer = setTimeout(onTimeout, WRITE_MS);
      socket.write(bytes, undefined, error => finish(error));
    });
    socket.on('error', error => finish(new Error(String(error))));
  });
}

/** The device's own print dialog, which finds the printers around. Closing it without a print is no failure. */
const ignoreCancelledPrint = (job: Promise<void>): Promise<void> =>
  job.catch(error => {
    if (error?.code !== 'ERR_PRINT_INCOMPLETE') throw error;
  });
export const printPdf = (path: string): Promise<void> =>
  ignoreCancelledPrint(printAsync({ uri: files.uriOf(path) }));
export const printHtml = (html: string): Promise<void> => ignoreCancelledPrint(printAsync({ html }));
