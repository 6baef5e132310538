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

interface UnsentReason {
  reason: string;
  /** Visits that the server has refused; if not given, none has reached it. */
  refused?: readonly NewVisit[];
}

/** The visits of one company: they stay with it when another one is opened while they are being sent. */
class VisitOutbox {
  readonly waiting = new Observable<readonly NewVisit[]>([]);
  readonly isSending = new Observable(false);
  private readonly folder = new EncryptedFolder('visit', 'Ziyaret');
  /** What an earlier run of the app has left: nothing is added before it is there. */
  private readonly loaded = this.folder
    .read<NewVisit[]>(STORAGE_NAME)
    .then(left => this.waiting.set(left ?? []));
  private lastJob: Promise<unknown> = Promise.resolve();

  private async storeWaiting(visits: readonly NewVisit[]): Promise<void> {
    this.waiting.set(visits);
    await (visits.length ? this.folder.write(STORAGE_NAME, visits) : this.folder.remove(STORAGE_NAME));
  }

  discard = (visits: readonly NewVisit[]) =>
    this.storeWaiting(this.waiting.get().filter(one => !visits.includes(one)));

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

  /** Kept at once, sent with its place: finding that takes a while, and the app may be closed meanwhile. */
  add(visit: NewVisit, place?: Promise<Point>): Promise<UnsentReason | undefined> {
    const kept = this.loaded.then(() => this.storeWaiting([...this.waiting.get(), visit]));
    this.lastJob = this.lastJob.then(async () => {
      const found = await place;
      await kept;
      await this.storeWaiting(this.waiting.get().map(one => (one === visit ? { ...one, ...found } : one)));
    });
    return this.send();
  }

  /** Sends the visits one after the other, also when several ask for it at once. Answers why some are left. */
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
/** That of the open company. Each login has its own. */
function currentOutbox(): VisitOutbox {
  const owner = `${data.loginNumber}/${data.firma_kodu}`;
  if (!outboxes.has(owner)) outboxes.set(owner, new VisitOutbox());
  return outboxes.get(owner)!;
}

const REMOVE = 'Kaydı Sil';

/** Records of things that are done, and that the server has to hear of: only the user drops one, and none goes out twice. */
export const visitOutbox = {
  add: (...visit: Parameters<VisitOutbox['add']>) => currentOutbox().add(...visit),
  send: () => currentOutbox().send(),

  /** When the user asks for it, he hears why something is left, and may give up what the server refuses. */
  async retry(): Promise<void> {
    const own = currentOutbox();
    const left = await own.send();
    if (!left || own !== currentOutbox()) return;
    const choices = left.refused ? ['Tamam', REMOVE] : ['Tamam'];
    const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: left.reason, choices });
    if (choice === REMOVE) await own.discard(left.refused!);
  },
};

/** Says what the server doesn't know yet, on every screen of the route. */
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
