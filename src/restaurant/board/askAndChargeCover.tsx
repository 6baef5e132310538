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
import { ChoiceButton } from '@/restaurant/order/LineActionsDialog';
import { fetchCoverCount } from '@/restaurant/order/orderRequests';
import { NO_ANSWER_TEXT, restaurantCalls } from '@/restaurant/shared/restaurantCalls';
import type { Table } from '@/restaurant/shared/types';
import { askForNumberOnKeypad } from '@/ui/dialogs/numberKeypad';
import type { Board } from './board';
import { formatCoverTotal } from './boardTables';

const KINDS = [
  ['K', 'Kişi Başı'],
  ['S', 'Sabit'],
  ['Y', 'Yüzde'],
] as const;
type CoverKind = (typeof KINDS)[number][0];

/** The kind that was chosen last stands there the next time. */
let lastKind: CoverKind = 'S';

function CoverKinds({ board, table, typed }: { board: Board; table: Table; typed: string }) {
  // How many sit there may have been changed a moment ago.
  const now = useObservable(board.halls, () => board.findTable(table));
  const [kind, setKind] = useState<CoverKind>(lastKind);
  const choose = (next: CoverKind) => {
    lastKind = next;
    setKind(next);
  };
  return (
    <View style={styles.kinds}>
      <View style={styles.row}>
        {KINDS.map(([key, text]) => (
          <ChoiceButton key={key} text={text} chosen={key === kind} onPress={() => choose(key)} />
        ))}
      </View>
      <Text role="status" style={styles.total}>
        {`${translate._('Toplam:')} ${formatCoverTotal(kind, typed, now)}`}
      </Text>
    </View>
  );
}

/**
 * Asks the waiter for a cover charge (for each guest, for the table or in percent) and adds it to the table's bill,
 * also if it has one already; then he is warned of two covers. Tells him the outcome and reads the board again. Charges
 * nothing if he leaves or enters 0, or if the table can't be read or has another order by now, which he is told.
 */
export async function askAndChargeCover(board: Board, table: Table): Promise<void> {
  const typed = await askForNumberOnKeypad({
    text: 'rst00276',
    limit: 99999,
    // The server takes whole amounts.
    decimals: 0,
    renderBelow: value => <CoverKinds board={board} table={table} typed={value} />,
  });
  const kuvermiktari = Number(integerPart(typed));
  const [now] = kuvermiktari ? await board.fetchUnchangedTables(table) : [];
  if (!now) return;
  const outcome = await showWhileSending(
    restaurantCalls(board.app).chargeCover({
      _key_rst_garson: keyNumber(board.restaurantData.waiter.get()),
      kisino: 1,
      _key_rst_masa: table._key,
      kisisayisi: Number(now.order?.kisisayisi) || 1,
      kuvermiktari,
      kuvercinsi: lastKind,
    }),
  );
  if (outcome.state === 'done')
    board.app.showMessage(
      `${translate._('Masa')} ${table.masano}: ${translate._('Küver eklendi.')}`,
      'Success',
    );
  void fetchCoverCount(board.app, table);
  await board.refresh();
  if (mayBeCarriedOut(outcome)) board.app.showMessage(NO_ANSWER_TEXT, 'Warning');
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
