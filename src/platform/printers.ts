import { requireOptionalNativeModule } from 'expo';
import { printAsync } from 'expo-print';
import { type Permission, PermissionsAndroid, Platform } from 'react-native';
import { toBase64 } from './codePages';
import { files } from './files';

/** Devices store it, so its fields keep their names. */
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
/** Returns the app's Bluetooth module. Throws if this device has none. */
const requireModule = (): SerialModule => {
  if (!module) throw new Error('Bluetooth yok. ');
  return module;
};

const FROM_ANDROID_12 = 31;

/** Prints on a Bluetooth printer that is paired with the phone. Android only. */
export const bluetoothPrinter = {
  get isSupported(): boolean {
    return Platform.OS === 'android';
  },

  /**
   * Asks the user for the Bluetooth permissions that finding, connecting and printing need; false if he refuses.
   * Before Android 12 returns true without asking. `buttons`: the texts for yes, no and later.
   */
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
  fetchPairedDevices: async (): Promise<PrinterDevice[]> => requireModule().paired(),
  /** Connects to a paired printer. Rejects with a text for the user if that fails. */
  async connect(id: string): Promise<void> {
    await requireModule()
      .connect(id)
      .catch(error => {
        // The device's own message is English and meant for developers.
        console.debug('connect', error);
        throw new Error("Yazıcının ve Bluetooth'un açık olduğuna bakın. ");
      });
  },
  /** Ends the connection. Does nothing if there is none. */
  disconnect: async (): Promise<void> => void (await module?.disconnect().catch(() => {})),
  isConnected: async (): Promise<boolean> => !!(await module?.isConnected().catch(() => false)),
  /** Sends bytes to the connected printer. Rejects if that fails. */
  print: async (bytes: Uint8Array): Promise<void> => requireModule().write(toBase64(bytes)),
};

const CONNECT_MS = 5000;
const WRITE_MS = 30_000;

/**
 * Sends bytes to a printer in the network and waits until it has taken them all. Rejects if it can't be reached within
 * 5 seconds, or takes longer than 30; the caller tells the user.
 */
export async function sendToNetworkPrinter(host: string, port: number, bytes: Uint8Array): Promise<void> {
  // Loaded only here, because the library needs its native part as soon as it is loaded.
  const { default: TcpSocket } = await import('react-native-tcp-socket');
  await new Promise<void>((resolve, reject) => {
    /** Closes the connection and ends the wait, with an error or without. */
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

const ignoreCancelledPrint = (job: Promise<void>): Promise<void> =>
  job.catch(error => {
    if (error?.code !== 'ERR_PRINT_INCOMPLETE') throw error;
  });
/**
 * Opens the device's print dialog for a PDF file, and waits until it is closed. Resolves also if the user doesn't
 * print.
 */
export const printPdf = (path: string): Promise<void> =>
  ignoreCancelledPrint(printAsync({ uri: files.uriOf(path) }));
/**
 * Opens the device's print dialog for a page, and waits until it is closed. Resolves also if the user doesn't print.
 */
export const printHtml = (html: string): Promise<void> => ignoreCancelledPrint(printAsync({ html }));
