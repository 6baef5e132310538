/*
 * Loads the variants of a product, shows them as an input table and answers the opening screen
 * with the quantities entered. A load moves the screen from loading to ready or failed, and the
 * table appears in the ready stage alone. Quantities live in an observable that may belong to the
 * opening screen, while pack texts stay local. One cell renderer serves inputs and sums alike,
 * telling them apart by whether a row and a column are present.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { type Key, keyText } from '@/core/keys';
import { navigation, useScreenModel } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { Observable, useObservable } from '@/core/observable';
import type { FeatureValue, ProductVariant } from '@/core/records/stock';
import { useTakeLatest } from '@/core/takeLatest';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { HiddenCodeEntry } from '@/framework/barcode/HiddenCodeEntry';
import { confirmDiscard } from '@/framework/form/formSteps';
import { LoadFailure } from '@/shell/ScreenState';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { ConfirmBlocker, useConfirmBlocker } from '@/ui/fields/editing';
import { InputTable, NumberCell, TextCell } from '@/ui/page/InputTable';
import { LoadingWithRetry } from '@/ui/page/LoadingWithRetry';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import {
  type CellQuantities,
  cellId,
  createVariantEntries,
  createVariantGrid,
  type GridRow,
  sumOfCells,
  type VariantGrid,
  withPacksInRow,
} from './variantGrid';

interface Props {
  componentId: string;
  rowKey: Key;
  /** Price of a unit. Without it the server takes that of the line. */
  fiyat1?: unknown;
  /**
   * Added to the entries on save if it isn't empty; otherwise they get no barkod property from
   * here.
   */
  barkod?: string;
  /** Name of the product, if the opening screen knows it. */
  title?: string;
  /** The quantities, if the opening screen stores them. */
  counted?: Observable<CellQuantities>;
  /** Gets codes that are scanned while this screen is open. */
  onCode?: (code: string) => void;
}

const EMPTY: VariantGrid = { columns: [], rows: [], variants: [] };

/**
 * Lets the user enter how much of each variant of a product, in pieces or whole packs. Sends nothing: answers with the
 * filled cells.
 */
export function VariantGridScreen({
  componentId,
  rowKey,
  fiyat1,
  barkod,
  title,
  counted: openersCells,
  onCode,
}: Props) {
  const [grid, setGrid] = useState(EMPTY);
  const [stage, setStage] = useState<'loading' | 'failed' | 'ready'>('loading');
  // If the opening screen hands over its observable, typing changes that one directly, before any
  // save. Otherwise the quantities start empty and belong to this screen.
  const counted = useScreenModel(componentId, () => openersCells ?? new Observable<CellQuantities>({}));
  const cells = useObservable(counted);
  // Pack texts aren't part of counted, so a newly opened screen starts with blank pack inputs even
  // if the quantities were kept.
  const [packs, setPacks] = useState<CellQuantities>({});

  // A retry or another rowKey can start a load while an earlier one is still waiting, so both go
  // through this one instance.
  const takeLatest = useTakeLatest();

  function load() {
    setStage('loading');
    return takeLatest(
      appServices.callServer<{ m_varyantlar?: ProductVariant[] }>('scf_stokkart_getir', { key: rowKey }),
      outcome => {
        // Leaves before the grid is touched, and the failed stage then offers a retry.
        if (outcome.state !== 'done') return setStage('failed');
        // A reply without a list still counts as ready: the table then has no variant rows, just
        // the total row.
        setGrid(createVariantGrid(outcome.reply.result?.m_varyantlar ?? []));
        setStage('ready');
      },
    );
  }
  useEffect(() => {
    void load();
  }, [rowKey]);

  function save() {
    const entries = createVariantEntries(grid, cells, fiyat1, barkod ? { barkod } : {});
    if (entries.length) navigation.closeWithAnswer(componentId, entries);
    else infoPanel.updatePanel('Varyant girişi yapınız !', 'Warning');
  }

  const { isBlocked, block } = useConfirmBlocker();
  // Tests for non-empty texts, not for amounts: a typed '0' counts as a quantity, a cleared cell
  // ('') doesn't. Pack texts are not looked at.
  const hasQuantities = () => Object.values(cells).some(Boolean);
  const leaveScreen = useLeaveWithConfirmation(componentId, hasQuantities, () => confirmDiscard(appServices));
  const rowTitle = (row: GridRow) => row.values.map(value => value.aciklama).join(' ');
  // The total row carries no row object, which is how renderCell knows it. Its title stays blank
  // if no row has values, as there are no row names to match.
  const rows = [
    ...grid.rows.map(row => ({ key: row.id, title: rowTitle(row), row })),
    { key: 'total', title: grid.rows.some(row => row.values.length) ? 'TOPLAM' : '', row: undefined },
  ];
  // Only the feature columns carry a column object; packs and total are told apart by their key.
  const columns = [
    { key: 'packs', title: 'Asorti' },
    ...grid.columns.map(column => ({ key: keyText(column._key), title: column.aciklama, column })),
    { key: 'total', title: 'TOPLAM' },
  ];

  // A grid of 2 rows and 3 columns gives a table of 3 by 5, so 15 cells: 6 quantity inputs, 2 pack
  // inputs, 6 sums and the blank one where the total row meets the packs.
  function renderCell(
    { row }: (typeof rows)[number],
    { key, title, column }: { key: string; title: string; column?: FeatureValue },
    order: number,
  ) {
    if (!row || key === 'total') {
      // Reached for the total row alone, because packs are not summed.
      if (key === 'packs') return null;
      return (
        <TextCell
          text={formatNumber(sumOfCells(cells, row ? [row] : grid.rows, column ? [column] : grid.columns))}
        />
      );
    }
    // Cells and packs use different keys: cellId of row and column for a quantity, row.id for
    // packs. The value shown and the value written both go by this name.
    const name = column ? cellId(row, column) : row.id;
    return (
      <NumberCell
        order={order}
        label={`${rowTitle(row)} ${title}`}
        value={(column ? cells : packs)[name] ?? ''}
        onChange={text => {
          if (column) return counted.set({ ...cells, [name]: text ?? '' });
          // The pack text is stored for its own input, then withPacksInRow makes the quantities
          // that go to counted. Without the second step the packs would never reach the sums or
          // the entries.
          setPacks({ ...packs, [name]: text ?? '' });
          counted.set(withPacksInRow(grid, cells, row, text ?? ''));
        }}
      />
    );
  }

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title || 'Varyant Miktarları'} onBack={leaveScreen} />
      <HiddenCodeEntry onCode={onCode} />
      {stage === 'ready' ? (
        <ConfirmBlocker value={block}>
          <InputTable rows={rows} columns={columns} renderCell={renderCell} />
        </ConfirmBlocker>
      ) : stage === 'failed' ? (
        <LoadFailure text="Varyantlar okunamadı." onRetry={() => void load()} />
      ) : (
        <LoadingWithRetry text="Varyant Miktarları" onRetry={() => void load()} />
      )}
      <View style={styles.bottom}>
        <NuvButton
          text={translate._('Temizle')}
          color={colors.LISTGRAYDARK}
          style={styles.button}
          onPress={() => {
            // Empties the opening screen's quantities too if it handed over its observable. Packs
            // need their own reset, as nothing derives them from the cells.
            counted.set({});
            setPacks({});
          }}
        />
        <NuvButton
          text={translate._('Kaydet')}
          testID="Kaydet"
          disabled={isBlocked}
          color={colors.ACTIONPOSITIVE}
          style={styles.button}
          onPress={save}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.TEXTLIGHT },
  bottom: { flexDirection: 'row', gap: 8, padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  button: { flex: 1 },
});
