/*
 * Shows one stock's variants as a table of quantity inputs and answers the opening screen with the
 * filled cells. The server's reply to the stock key becomes the grid, which fixes the rows and
 * columns. What the user types lands in two separate maps of texts, one for single cells and one
 * for packs, and typing packs also rewrites the cells. Totals are worked out from the cells at
 * each render, and saving combines grid and cells into entries without a server call.
 */
import { useEffect, useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { infoPanel } from '@/core/info';
import type { Key } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { world } from '@/framework/form/outside';
import type { Row } from '@/framework/session/editingSession';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { type Cells, cellName, entriesOf, type Grid, gridOf, sumOf, withPacks } from './variantGrid';

interface Props {
  componentId: string;
  rowKey: Key;
  /**
   * Not shown here: it reaches entriesOf exactly as the opening screen gave it.
   */
  fiyat1: unknown;
  barkod?: string;
}

/**
 * Holds the place until the reply arrives: without rows, neither the header nor the total line is
 * drawn.
 */
const EMPTY: Grid = { columns: [], rows: [], variants: [] };

/** Sizes against colours: quantities of one stock's variants, also in whole packs. Answers with the filled cells. */
export function Scf2300Varyant({ componentId, rowKey, fiyat1, barkod }: Props) {
  const [grid, setGrid] = useState(EMPTY);
  // Texts as typed, under the cellName of row and column. A cell nobody touched has no entry and
  // shows as ''.
  const [cells, setCells] = useState<Cells>({});
  // Keyed by row.id, and kept just so the pack input can show its text. A later change to a single
  // cell leaves this text as it stands, so sums must come from cells.
  const [packs, setPacks] = useState<Cells>({});

  useEffect(() => {
    void world.call('scf_stokkart_getir', { key: rowKey }, 'scf').then(outcome => {
      // A reply without m_varyantlar is treated as an empty list. An outcome other than 'done'
      // leaves the present grid in place.
      if (outcome.state === 'done') setGrid(gridOf(outcome.reply.result?.m_varyantlar ?? []));
    });
  }, [rowKey]);

  function save() {
    // With a missing or empty barkod the extra fields hold no barkod property at all, rather than
    // a blank one.
    const entries = entriesOf(grid, cells, fiyat1, barkod ? { barkod } : {});
    // Without entries the screen stays open with a warning, so the opening screen is not answered
    // with an empty list.
    if (entries.length) navigation.answer(componentId, entries);
    else infoPanel.updatePanel('Varyant girişi yapınız !', 'Warning');
  }

  const { rows, columns } = grid;
  // One row with values is enough to add the leading cell. Header, rows and total line all test
  // this flag, since the columns would shift against each other if one of them didn't.
  const named = rows.some(row => row.values.length);
  const nameOf = (values: Row[]) => values.map(value => value.aciklama).join(' ');
  const total = (text: string) => <Text style={[styles.cell, styles.total]}>{showNumber(text)}</Text>;

  return (
    <View style={styles.screen}>
      <NuvNavbar title="Varyant Miktarları" onBack={() => navigation.pop(componentId)} />
      <ScrollView keyboardShouldPersistTaps="handled">
        <ScrollView horizontal contentContainerStyle={styles.grid} keyboardShouldPersistTaps="handled">
          {rows.length ? (
            <View style={styles.line}>
              {[
                ...(named ? ['Renk'] : []),
                'Asorti',
                ...columns.map(column => column.aciklama),
                'TOPLAM',
              ].map((text, at) => (
                <Text key={at} style={[styles.cell, styles.head]}>
                  {text}
                </Text>
              ))}
            </View>
          ) : null}
          {rows.map(row => (
            <View key={row.id} style={styles.line}>
              {named ? <Text style={[styles.cell, styles.head]}>{nameOf(row.values)}</Text> : null}
              <NuvQuantityInput
                label={`${nameOf(row.values)} Asorti`}
                hideLabel
                value={packs[row.id] ?? ''}
                onChange={text => {
                  // Both updates start from this render's packs and cells. The text is kept for
                  // the input, and withPacks gets the same text to make the new cells. A cleared
                  // input becomes ''.
                  setPacks({ ...packs, [row.id]: text ?? '' });
                  setCells(withPacks(grid, cells, row, text ?? ''));
                }}
                style={styles.input}
              />
              {columns.map(column => {
                // Serves as the React key and as the key in cells, so an input writes to the entry
                // it reads from.
                const name = cellName(row, column);
                return (
                  <NuvQuantityInput
                    key={name}
                    label={`${nameOf(row.values)} ${column.aciklama}`}
                    hideLabel
                    value={cells[name] ?? ''}
                    onChange={text => setCells({ ...cells, [name]: text ?? '' })}
                    style={styles.input}
                  />
                );
              })}
              {total(sumOf(cells, [row], columns))}
            </View>
          ))}
          {rows.length ? (
            <View style={styles.line}>
              {named ? <Text style={[styles.cell, styles.head]}>TOPLAM</Text> : null}
              {total('')}
              {columns.map(column => (
                <View key={String(column._key)}>{total(sumOf(cells, rows, [column]))}</View>
              ))}
              {total(sumOf(cells, rows, columns))}
            </View>
          ) : null}
        </ScrollView>
      </ScrollView>
      <View style={styles.bottom}>
        <NuvButton
          text={translate._('Temizle')}
          color={colors.LISTGRAYDARK}
          style={styles.button}
          onPress={() => {
            // Packs can't be derived from the cells, so each map is emptied on its own; otherwise
            // old pack texts would stand beside blank cells.
            setCells({});
            setPacks({});
          }}
        />
        <NuvButton text={translate._('Kaydet')} testID="Kaydet" style={styles.button} onPress={save} />
      </View>
    </View>
  );
}

/**
 * Texts and inputs share width 84 and margin 2, so a column takes 88 on each line. With row names
 * and 3 columns a line has 6 cells: 6 × 88 = 528, plus 8 padding on both sides makes 544, so a
 * narrow screen needs the horizontal scrolling.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  grid: { flexDirection: 'column', padding: 8 },
  line: { flexDirection: 'row', alignItems: 'center' },
  cell: {
    width: 84,
    minHeight: 48,
    margin: 2,
    paddingVertical: 14,
    textAlign: 'center',
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTDARK,
  },
  head: { fontWeight: 'bold' },
  total: { backgroundColor: '#DCECF5' },
  input: { width: 84, margin: 2, marginBottom: 2 },
  bottom: { flexDirection: 'row', gap: 8, padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  button: { flex: 1 },
});
