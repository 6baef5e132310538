import { data } from '@/core/data';
import { translate } from '@/core/translate';
import { storageNameOfUser } from '@/core/userStorage';
import { storage } from '@/platform/storage';
import { showWarningDialog } from '@/ui/dialogs/dialogs';

/** What the present user has typed or scanned while a question was open, the oldest first, until it is dealt with. */
let waitingTexts: readonly string[] = [];

const storageName = () => `@erp:waitingInput/${data.uye_kodu}/${data.user_name}`;
/** The users, by `storageName`, who were told what an earlier start of the app has left. */
const toldUsers = new Set<string>();

/** Replaces the list in memory and on the device. */
function setWaitingTexts(texts: readonly string[]): void {
  waitingTexts = texts;
  const stored = texts.length
    ? storage.set(storageName(), JSON.stringify(texts))
    : storage.remove(storageName());
  stored.catch(() => {});
}

/** Notes on the device what waits for an answer, in case the app is closed. Call the returned function once it is dealt with. */
export function noteWaitingInput(text: string): () => void {
  if (!text.trim()) return () => {};
  setWaitingTexts([...waitingTexts, text]);
  return () => setWaitingTexts(waitingTexts.toSpliced(waitingTexts.indexOf(text), 1));
}

/** Tells the user, once, what was still waiting for an answer when the app was closed, so that he can enter it again. */
export async function tellLostInput(): Promise<void> {
  if (toldUsers.has(storageName())) return;
  toldUsers.add(storageName());
  const name = await storageNameOfUser(storageName());
  const texts: string[] = JSON.parse((await storage.get(name)) ?? '[]');
  if (!texts.length || waitingTexts.length) return;
  await storage.remove(name);
  await showWarningDialog(
    `${translate._('Uygulama kapanırken bir soru açıktı. Şunlar işlenmedi, yeniden girin:')}\n${texts.join('\n')}`,
  );
}
