import { storage } from '@/platform/storage';
import { noteScreenForCrashes, takeNativeCrash, watchUncaughtErrors } from '@/platform/uncaughtErrors';
import { appinfo } from './appinfo';
import { formatCurrentTime } from './days';
import { infoPanel } from './infoPanel';
import { route } from './navigation';

const STORAGE_NAME = 'errors';
const MAX_STORED_ERRORS = 5;
const MAX_PLACES = 10;

/** A line of a stack, as Chrome and phones write it, or as Firefox and Safari do. */
const PLACE = /^\s+at .+:\d+:\d+\)?$|^[^@]*@\S+:\d+:\d+$/;

/** An error, with what React Native adds to it if it comes from native code. */
interface LoggedError extends Partial<Error> {
  code?: unknown;
  nativeStackAndroid?: { class: string; methodName: string; file: string; lineNumber: number }[];
}

/** Returns the screen's name and the app's version. */
const describeScreen = (screen: string) => `${screen} ${appinfo.VERSION}`;

/**
 * Returns an error's kind and stack, with its screen and the version. Leaves out its message, which can contain what was
 * typed.
 */
function describeError(error: unknown, screen: string): string {
  const {
    name,
    code,
    stack = '',
    nativeStackAndroid = [],
  }: LoggedError = error instanceof Error ? error : { name: 'Error' };
  const nativePlaces = nativeStackAndroid.map(
    place => `at ${place.class}.${place.methodName} (${place.file}:${place.lineNumber})`,
  );
  const places = stack
    .replace(String(error), '')
    .split('\n')
    .filter(line => PLACE.test(line))
    .map(line => line.trim().replace(/https?:\/\/\S*\//, ''))
    // The beginning of a file's hash is enough to find it.
    .map(line => line.replace(/([0-9a-f]{6})[0-9a-f]{10,}/g, '$1'));
  const kind = /^E(RR)?_\w+$/.test(String(code)) ? `${name} ${code}` : name;
  return [
    `${describeScreen(screen)}: ${kind}`,
    ...nativePlaces.slice(0, MAX_PLACES),
    ...places.slice(0, MAX_PLACES),
  ].join('\n');
}

const createEntry = (text: string, time: Date) => `[ ${formatCurrentTime(time)} ] ${text}`;

/** Stores the last five errors of the log on the device. */
const storeErrors = (): Promise<void> =>
  storage.set(STORAGE_NAME, infoPanel.errors().slice(-MAX_STORED_ERRORS).join('\n\n')).catch(() => {});

/**
 * Adds an error to the log, and waits until it is stored on the device. Does nothing if it only repeats the one before.
 */
export async function logError(error: unknown, screen = route.get()): Promise<void> {
  const entry = createEntry(describeError(error, screen), new Date());
  if (entry === infoPanel.errors().at(-1)) return;
  infoPanel.addError(entry);
  await storeErrors();
}

/**
 * Begins to write errors that nobody has caught into the log on this device; sends them nowhere. Those of earlier runs
 * are in it, too, as an error can end the app.
 */
export async function startErrorLog(): Promise<void> {
  watchUncaughtErrors(error => logError(error));
  const noteScreen = () => noteScreenForCrashes(describeScreen(route.get()));
  noteScreen();
  route.watch(noteScreen);
  const stored = await storage.get(STORAGE_NAME);
  if (stored) infoPanel.restoreErrors(stored.split('\n\n'));
  const crash = takeNativeCrash();
  if (!crash) return;
  infoPanel.addError(createEntry(crash.text, new Date(crash.at)));
  await storeErrors();
}
