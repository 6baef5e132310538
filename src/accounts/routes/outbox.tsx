import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Cell, useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Folder } from '@/framework/kept/folder';
import type { Point } from '@/platform/location';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { ask } from '@/ui/dialogs/dialogs';
import { addVisit, type NewVisit } from './calls';

const folder = () => new Folder('visit');
const waiting = new Cell<readonly NewVisit[]>([]);
const busy = new Cell(false);
const NAME = 'unsent';

async function keep(visits: readonly NewVisit[]): Promise<void> {
  waiting.set(visits);
  await (visits.length ? folder().write(NAME, visits) : folder().remove(NAME));
}

let owner = '';
let loading = Promise.resolve();

/** What an earlier run of the app has left. Each login has its own, and nothing is added to it before it is there. */
function load(): Promise<void> {
  const mine = `${data.loginSerial}/${data.firma_kodu}`;
  if (owner === mine) return loading;
  owner = mine;
  loading = folder()
    .read<NewVisit[]>(NAME)
    .then(left => waiting.set(left ?? []));
  return loading;
}

interface Unsent {
  reason: string;
  /** Visits that the server has refused; if not given, none has reached it. */
  refused?: readonly NewVisit[];
}

const drop = (visits: readonly NewVisit[]) => keep(waiting.get().filter(one => !visits.includes(one)));

async function sendAll(): Promise<Unsent | undefined> {
  await load();
  const refused: NewVisit[] = [];
  let reason = '';
  for (const visit of waiting.get()) {
    const answer = await addVisit(visit);
    if ('value' in answer) await drop([visit]);
    else if (answer.refused) {
      refused.push(visit);
      reason = answer.reason;
    } else return { reason: answer.reason };
  }
  return refused.length ? { reason, refused } : undefined;
}

let last: Promise<unknown> = Promise.resolve();

const REMOVE = 'Kaydı Sil';

/** Records of things that are done, and that the server has to hear of: only the user drops one, and none goes out twice. */
export const outbox = {
  /** Kept at once, sent with its place: finding that takes a while, and the app may be closed meanwhile. */
  add(visit: NewVisit, place?: Promise<Point>): Promise<Unsent | undefined> {
    const kept = load().then(() => keep([...waiting.get(), visit]));
    last = last.then(async () => {
      const found = await place;
      await kept;
      await keep(waiting.get().map(one => (one === visit ? { ...one, ...found } : one)));
    });
    return outbox.send();
  },

  /** Sends the visits one after the other, also when several ask for it at once. Answers why some are left. */
  send(): Promise<Unsent | undefined> {
    busy.set(true);
    const mine = last.then(sendAll).finally(() => {
      if (last === mine) busy.set(false);
    });
    last = mine;
    return mine;
  },

  /** When the user asks for it, he hears why something is left, and may give up what the server refuses. */
  async retry(): Promise<void> {
    const left = await outbox.send();
    if (!left) return;
    const choices = left.refused ? ['Tamam', REMOVE] : ['Tamam'];
    const choice = await ask({ type: 'Warning', title: 'Uyarı!', text: left.reason, choices });
    if (choice === REMOVE) await drop(left.refused!);
  },
};

/** Says what the server doesn't know yet, on every screen of the route. */
export function Unsent({ onSent }: { onSent?: () => void }) {
  const visits = useCell(waiting);
  const isBusy = useCell(busy);
  useEffect(() => {
    void load();
  }, []);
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
