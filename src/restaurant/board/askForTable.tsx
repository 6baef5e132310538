/*
 * Builds a search from what the waiter picks or types in a dialog; whether a table matches is left
 * to the caller. The dialog keeps its choices in its own state until a button or the text field's
 * submit passes the result to `close`, which `openDialog` supplies. A search by table takes a hall
 * and a number from that hall's list, while the other two ways share one typed text.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { ChoiceButton } from '@/restaurant/order/LineActionsDialog';
import type { Hall } from '@/restaurant/shared/types';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import type { TableSearch } from './tableSearch';

/**
 * The keys are the values of `by` in the search, so `as const` is needed for `setBy` to accept
 * them.
 */
const WAYS = [
  ['table', 'Masa Numarası'],
  ['carikartkodu', 'Cari Kodu'],
  ['cariunvan', 'Cari Ünvanı'],
] as const;

/**
 * Asks what table to look for: by its number, or by the code or name of its account. Undefined also if the waiter
 * enters nothing.
 */
export const askForTable = (halls: readonly Hall[], first: Hall): Promise<TableSearch | undefined> =>
  openDialog<TableSearch>('Masa Ara', close => <SearchDialog halls={halls} first={first} close={close} />);

function SearchDialog({
  halls,
  first,
  close,
}: {
  halls: readonly Hall[];
  first: Hall;
  close: (wanted?: TableSearch) => void;
}) {
  const [by, setBy] = useState<TableSearch['by']>('table');
  const [hall, setHall] = useState(first);
  // Preselects the hall's first table, so "Masa Bul" works without a pick; "" if the hall has no
  // tables.
  const [masano, setMasano] = useState(first.__masalar[0]?.masano ?? '');
  const [text, setText] = useState('');
  const find = () => {
    // The hall goes by its name, not its key. For the other ways, blanks alone count as nothing: "
    // " closes with undefined, as "Vazgeç" does.
    if (by === 'table') close({ by, hall: hall.salonadi, masano });
    else close(text.trim() ? { by, text: text.trim() } : undefined);
  };
  return (
    <DialogBox
      title="Masa Ara"
      buttons={[
        { text: 'Masa Bul', color: colors.ACTIONPOSITIVE, onPress: find },
        { text: 'Vazgeç', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <View style={styles.fields}>
        <View style={styles.row}>
          {WAYS.map(([way, title]) => (
            <ChoiceButton key={way} text={title} chosen={way === by} onPress={() => setBy(way)} />
          ))}
        </View>
        {by === 'table' ? (
          <>
            <NuvCombo
              label="Salon"
              options={halls.map(one => [one.salonadi, one.salonadi] as const)}
              value={hall.salonadi}
              onChange={name => {
                const next = halls.find(one => one.salonadi === name) ?? first;
                setHall(next);
                // The old number belongs to the previous hall: after 15 there, a hall with tables
                // 1 to 8 starts at 1.
                setMasano(next.__masalar[0]?.masano ?? '');
              }}
            />
            <NuvCombo
              label="Masa Numarası"
              options={hall.__masalar.map(table => [table.masano, table.masano] as const)}
              value={masano}
              onChange={setMasano}
            />
          </>
        ) : (
          <NuvTextInput
            label={by === 'cariunvan' ? 'Cari Ünvan' : 'Cari Kodu'}
            upper={false}
            autoFocus
            value={text}
            onChange={setText}
            onSubmit={find}
          />
        )}
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  fields: { gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
});
