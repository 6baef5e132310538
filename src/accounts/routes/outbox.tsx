import { useEffect } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { Cell, useCell } from '@/core/cell';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { fonts } from '@/core/fonts';
import { translate } from '@/core/translate';
import { Folder } from '@/framework/kept/folder';
import { NuvButton } from '@/ui/buttons/NuvButton';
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

/** What an earlier run of the app has left. Each login has its own. */
async function load(): Promise<void> {
  const mine = `${data.loginSerial}/${data.firma_kodu}`;
  if (owner === mine) return;
  owner = mine;
  waiting.set((await folder().read<NewVisit[]>(NAME)) ?? []);
}

async function sendAll(): Promise<string | undefined> {
  for (const visit of waiting.get()) {
    const answer = await addVisit(visit);
    if ('reason' in answer) return answer.reason;
    await keep(waiting.get().filter(one => one !== visit));
  }
}

let last: Promise<unknown> = Promise.resolve();

/** Records of things that are done, and that the server has to hear of: none is dropped, and none goes out twice. */
export const outbox = {
  add: (visit: NewVisit): Promise<void> => keep([...waiting.get(), visit]),

  /** One after the other, whoever asks for it; answers why something is left. */
  send(): Promise<string | undefined> {
    busy.set(true);
    const mine = last.then(sendAll).finally(() => {
      if (last === mine) busy.set(false);
    });
    last = mine;
    return mine;
  },
};

/** Says what the server doesn't know yet, on every screen of the route. */
export function Unsent() {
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
      <NuvButton text={translate._('Tekrar Gönder')} onPress={() => void outbox.send()} />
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
