import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showWhileSending } from '@/core/infoPanel';
import { keyNumber } from '@/core/keys';
import { integerPart } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { mayBeCarriedOut } from '@/core/webservice';
import { Choice } from '@/restaurant/order/LineActionsDialog';
import { countCovers } from '@/restaurant/order/orderRequests';
import { commands, UNANSWERED } from '@/restaurant/shared/restaurantCalls';
import type { Table } from '@/restaurant/shared/types';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import type { Board } from './board';
import { coverTotal } from './boardTables';

const KINDS = [
  ['K', 'Kişi Başı'],
  ['S', 'Sabit'],
  ['Y', 'Yüzde'],
] as const;
type Kind = (typeof KINDS)[number][0];

/** The kind that was chosen last stands there the next time. */
let last: Kind = 'S';

function Kinds({ board, table, typed }: { board: Board; table: Table; typed: string }) {
  // How many sit there may have been changed a moment ago.
  const now = useObservable(board.halls, () => board.at(table));
  const [kind, setKind] = useState<Kind>(last);
  const choose = (next: Kind) => {
    last = next;
    setKind(next);
  };
  return (
    <View style={styles.kinds}>
      <View style={styles.row}>
        {KINDS.map(([key, text]) => (
          <Choice key={key} text={text} chosen={key === kind} onPress={() => choose(key)} />
        ))}
      </View>
      <Text role="status" style={styles.total}>
        {`${translate._('Toplam:')} ${coverTotal(kind, typed, now)}`}
      </Text>
    </View>
  );
}

export async function askCover(board: Board, table: Table): Promise<void> {
  const typed = await askForNumberOnKeypad({
    text: 'rst00276',
    limit: 99999,
    // The server takes whole amounts.
    decimals: 0,
    renderBelow: value => <Kinds board={board} table={table} typed={value} />,
  });
  const kuvermiktari = Number(integerPart(typed));
  const [now] = kuvermiktari ? await board.still(table) : [];
  if (!now) return;
  const outcome = await showWhileSending(
    commands(board.app).cover({
      _key_rst_garson: keyNumber(board.house.waiter.get()),
      kisino: 1,
      _key_rst_masa: table._key,
      kisisayisi: Number(now.order?.kisisayisi) || 1,
      kuvermiktari,
      kuvercinsi: last,
    }),
  );
  if (outcome.state === 'done')
    board.app.showMessage(
      `${translate._('Masa')} ${table.masano}: ${translate._('Küver eklendi.')}`,
      'Success',
    );
  void countCovers(board.app, table);
  await board.refresh();
  if (mayBeCarriedOut(outcome)) board.app.showMessage(UNANSWERED, 'Warning');
}

const styles = StyleSheet.create({
  kinds: { paddingBottom: 12, gap: 8 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  total: {
    fontSize: fonts.FONTSIZEHEADERTEXT,
    fontWeight: 'bold',
    textAlign: 'center',
    color: colors.TEXTMODAL,
  },
});
