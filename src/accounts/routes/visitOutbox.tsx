import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { Observable, useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { EncryptedFolder } from '@/framework/drafts/encryptedFolder';
import type { Point } from '@/platform/location';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { type NewVisit, saveVisit } from './visitRequests';

const STORAGE_NAME = 'unsent';

/** Why visits are left that weren't sent. */
interface UnsentReason {
  reason: string;
  /** Visits that the server has refused. If not given, there was no answer, and the others haven't been tried. */
  refused?: readonly NewVisit[];
}

/**
 * Visits of one company that wait to be sent. The device stores them, so they outlive the app. `add` and `send` return
 * why some are left, for the caller to show; undefined if all were sent, or the user has opened another company
 * meanwhile.
 */
class VisitOutbox {
  readonly waiting = new Observable<readonly NewVisit[]>([]);
  readonly isSending = new Observable(false);
  private readonly folder = new EncryptedFolder('visit', 'Ziyaret');
  /** Ends when what an earlier run of the app has left is read. Nothing is added before. */
  private readonly loaded = this.folder
    .read<NewVisit[]>(STORAGE_NAME)
    .then(left => this.waiting.set(left ?? []));
  private lastJob: Promise<unknown> = Promise.resolve();

  /** Replaces the waiting visits, on the screen and on the device. */
  private async storeWaiting(visits: readonly NewVisit[]): Promise<void> {
    this.waiting.set(visits);
    await (visits.length ? this.folder.write(STORAGE_NAME, visits) : this.folder.remove(STORAGE_NAME));
  }

  /** Removes these visits without sending them. */
  discard = (visits: readonly NewVisit[]) =>
    this.storeWaiting(this.waiting.get().filter(one => !visits.includes(one)));

  /**
   * Sends the waiting visits in their order, and takes those that are stored out of the list. Goes on after a refusal,
   * but stops at the first without an answer.
   */
  private async sendAll(): Promise<UnsentReason | undefined> {
    await this.loaded;
    const refused: NewVisit[] = [];
    let reason = '';
    for (const visit of this.waiting.get()) {
      if (this !== currentOutbox()) break;
      const answer = await saveVisit(visit);
      if ('value' in answer) await this.discard([visit]);
      else if (answer.refused) {
        refused.push(visit);
        reason = answer.reason;
      } else return { reason: answer.reason };
    }
    return refused.length ? { reason, refused } : undefined;
  }

  /**
   * Stores a visit on the device at once, then sends all that wait, as `send` does. `place`: where the device is, if
   * that is still being found out; sending waits for it.
   */
  add(visit: NewVisit, place?: Promise<Point>): Promise<UnsentReason | undefined> {
    const kept = this.loaded.then(() => this.storeWaiting([...this.waiting.get(), visit]));
    this.lastJob = this.lastJob.then(async () => {
      const found = await place;
      await kept;
      await this.storeWaiting(this.waiting.get().map(one => (one === visit ? { ...one, ...found } : one)));
    });
    return this.send();
  }

  /** Sends all waiting visits, after those that are being sent already. Undefined if none is left then. */
  send(): Promise<UnsentReason | undefined> {
    this.isSending.set(true);
    const mine = this.lastJob
      .then(() => this.sendAll())
      .finally(() => {
        if (this.lastJob === mine) this.isSending.set(false);
      });
    this.lastJob = mine;
    return mine;
  }
}

const outboxes = new Map<string, VisitOutbox>();
/** Returns the outbox of the open company and login. Creates it if there is none yet. */
function currentOutbox(): VisitOutbox {
  const owner = `${data.loginNumber}/${data.firma_kodu}`;
  if (!outboxes.has(owner)) outboxes.set(owner, new VisitOutbox());
  return outboxes.get(owner)!;
}

const REMOVE = 'Kaydı Sil';

/**
 * Visits that wait to be sent, for the open company: `add` and `send` are those of its `VisitOutbox`. None is ever sent
 * twice, and only the user can discard one.
 */
export const visitOutbox = {
  add: (...visit: Parameters<VisitOutbox['add']>) => currentOutbox().add(...visit),
  send: () => currentOutbox().send(),

  /** Sends all waiting visits and tells the user why some are left. He can delete those that the server has refused. */
  async retry(): Promise<void> {
    const own = currentOutbox();
    const left = await own.send();
    if (!left || own !== currentOutbox()) return;
    const choices = left.refused ? ['Tamam', REMOVE] : ['Tamam'];
    const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: left.reason, choices });
    if (choice === REMOVE) await own.discard(left.refused!);
  },
};

/**
 * Says how many visits wait to be sent, with a button that sends them. Shows nothing if there are none, or while they
 * are being sent.
 */
export function UnsentVisits({ onSent }: { onSent?: () => void }) {
  const [own] = useState(currentOutbox);
  const visits = useObservable(own.waiting);
  const isBusy = useObservable(own.isSending);
  if (!visits.length || isBusy) return null;
  return (
    <View style={styles.box}>
      <Text role="alert" style={styles.text}>
        {`${translate._('Gönderilmeyen ziyaret kaydı:')} ${visits.length}`}
      </Text>
      <NuvButton text={translate._('Tekrar Gönder')} onPress={() => void visitOutbox.retry().then(onSent)} />
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
    padding: 12,
    borderRadius: 10,
    borderWidth: 1,
    borderColor: colors.TEXTORANGE,
    backgroundColor: colors.TEXTLIGHT,
  },
  text: { flex: 1, fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK },
});
