/*
 * Draws two tab bars, a table for entering numbers and a button that opens a sheet, with made-up
 * data. What is chosen or typed lives in this component's state and is gone when it unmounts. Each
 * number typed goes into one flat record, and the total of a row is worked out from that record at
 * every render, never stored.
 */
import { useState } from 'react';
import { Text, View } from 'react-native';
import { toBig } from '@/core/numbers';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openSheet } from '@/ui/dialogs/dialogs';
import { NuvSwitch } from '@/ui/fields/NuvSwitch';
import { InputTable, NumberCell, TextCell } from '@/ui/page/InputTable';
import { TabBar } from '@/ui/page/TabBar';

/**
 * The name is key and label at once, so names must differ within a bar, and the initial `tab` and
 * `longTab` must match one letter for letter.
 */
const tabsOf = (...names: string[]) => names.map(name => ({ key: name, label: name }));
const few = tabsOf('Genel', 'Kalemler');
const many = tabsOf(
  'Hareketler',
  'Faturalar',
  'İrsaliyeler',
  'Siparişler',
  'Teklifler',
  'Görevler',
  'Notlar',
  'Servis',
);
const sizes = ['36', '38', '40', '42', '44', '46'].map(size => ({ key: size, title: size }));
const colours = ['Kırmızı', 'Lacivert', 'Çağla yeşili', 'Gül kurusu', 'Siyah', 'Beyaz'];
const rows = colours.map(colour => ({ key: colour, title: colour }));

/** Shows the showcase's tabs, tables and sheets. */
export function ContainerControls() {
  const [tab, setTab] = useState('Genel');
  const [longTab, setLongTab] = useState('Görevler');
  // The key is the row's key followed by the column's: `Siyah` and `38` give `Siyah38`. A cell
  // nobody has filled has no entry.
  const [cells, setCells] = useState<Record<string, string | null>>({});
  // Empty cells count as 0: with 2 under `36` and 3 under `40` the row gives `5`. It adds over
  // `sizes`, not over the table's columns, so the total never includes itself.
  const sum = (row: string) =>
    sizes.reduce((all, { key }) => all.plus(toBig(cells[row + key]) ?? 0), toBig(0)!).toFixed();
  return (
    <View style={{ gap: 12 }}>
      <TabBar tabs={few} selected={tab} onSelect={setTab} />
      <TabBar tabs={many} selected={longTab} onSelect={setLongTab} />
      <View style={{ height: 280 }}>
        <InputTable
          rows={rows}
          columns={[...sizes, { key: 'sum', title: 'TOPLAM' }]}
          cornerTitle="Renk"
          renderCell={(row, column, order) =>
            column.key === 'sum' ? (
              <TextCell text={sum(row.key)} />
            ) : (
              <NumberCell
                order={order}
                label={`${row.title} ${column.title}`}
                decimals={0}
                value={cells[row.key + column.key]}
                onChange={value => setCells({ ...cells, [row.key + column.key]: value })}
              />
            )
          }
        />
      </View>
      <NuvButton
        text="Alttan sayfa aç"
        onPress={() =>
          void openSheet('Seçenekler', () => (
            <DialogBox title="Seçenekler">
              <NuvSwitch label="Pasifleri göster" value onChange={() => {}} />
              <Text>Aşağı çekince kapanır.</Text>
            </DialogBox>
          ))
        }
      />
    </View>
  );
}
