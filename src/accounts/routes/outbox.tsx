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
import { addVisit, type NewVisit } from './calls';

const NAME = 'unsent';

interface Unsent {
  reason: string;
  /** Visits that the server has refused; if not given, none has reached it. */
  refused?: readonly NewVisit[];
}

/** The visits of one company: they stay with it when another one is opened while they are being sent. */
class Box {
  readonly waiting = new Observable<readonly NewVisit[]>([]);
  readonly busy = new Observable(false);
  private readonly folder = new EncryptedFolder('visit', 'Ziyaret');
  /** What an earlier run of the app has left: nothing is added before it is there. */
  private readonly loaded = this.folder.read<NewVisit[]>(NAME).then(left => this.waiting.set(left ?? []));
  private last: Promise<unknown> = Promise.resolve();

  private async keep(visits: readonly NewVisit[]): Promise<void> {
    this.waiting.set(visits);
    await (visits.length ? this.folder.write(NAME, visits) : this.folder.remove(NAME));
  }

  drop = (visits: readonly NewVisit[]) => this.keep(this.waiting.get().filter(one => !visits.includes(one)));

  private async sendAll(): Promise<Unsent | undefined> {
    await this.loaded;
    const refused: NewVisit[] = [];
    let reason = '';
    for (const visit of this.waiting.get()) {
      if (this !== box()) break;
      const answer = await addVisit(visit);
      if ('value' in answer) await this.drop([visit]);
      else if (answer.refused) {
        refused.push(visit);
        reason = answer.reason;
      } else return { reason: answer.reason };
    }
    return refused.length ? { reason, refused } : undefined;
  }

  /** Kept at once, sent with its place: finding that takes a while, and the app may be closed meanwhile. */
  add(visit: NewVisit, place?: Promise<Point>): Promise<Unsent | undefined> {
    const kept = this.loaded.then(() => this.keep([...this.waiting.get(), visit]));
    this.last = this.last.then(async () => {
      const found = await place;
      await kept;
      await this.keep(this.waiting.get().map(one => (one === visit ? { ...one, ...found } : one)));
    });
    return this.send();
  }

  /** Sends the visits one after the other, also when several ask for it at once. Answers why some are left. */
  send(): Promise<Unsent | undefined> {
    this.busy.set(true);
    const mine = this.last
      .then(() => this.sendAll())
      .finally(() => {
        if (this.last === mine) this.busy.set(false);
      });
    this.last = mine;
    return mine;
  }
}

const boxes = new Map<string, Box>();
/** That of the open company. Each login has its own. */
function box(): Box {
  const owner = `${data.loginNumber}/${data.firma_kodu}`;
  if (!boxes.has(owner)) boxes.set(owner, new Box());
  return boxes.get(owner)!;
}

const REMOVE = 'Kaydı Sil';

/** Records of things that are done, and that the server has to hear of: only the user drops one, and none goes out twice. */
export const outbox = {
  add: (...visit: Parameters<Box['add']>) => box().add(...visit),
  send: () => box().send(),

  /** When the user asks for it, he hears why something is left, and may give up what the server refuses. */
  async retry(): Promise<void> {
    const own = box();
    const left = await own.send();
    if (!left || own !== box()) return;
    const choices = left.refused ? ['Tamam', REMOVE] : ['Tamam'];
    const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: left.reason, choices });
    if (choice === REMOVE) await own.drop(left.refused!);
  },
};

/** Says what the server doesn't know yet, on every screen of the route. */
export function Unsent({ onSent }: { onSent?: () => void }) {
  const [own] = useState(box);
  const visits = useObservable(own.waiting);
  const isBusy = useObservable(own.busy);
  if (!visits.length || isBusy) return null;
  return (
    <View style={styles.box}>
      <Text role="alert" style={styles.text}>
        {`${translate._('Gönderilmeyen ziyaret kaydı:')} ${visits.length}`}
      </Text>
      <NuvButton text={translate._('Tekrar Gönder')} onPress={() => void outbox.retry().then(onSent)} />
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
