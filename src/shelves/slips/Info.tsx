/*
 * Shows the header fields of a shelf slip as a scrolling form. Slip, warehouses and documents come
 * from observables of the OpenSlip it is given, and what the user enters goes back through
 * open.change, so the form keeps no copy of its own. A number drawn automatically takes another
 * way, through open.draw.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { keyText } from '@/core/keys';
import { shelfSlipStates } from '@/core/methods';
import { useObservable } from '@/core/observable';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvKeyEdit } from '@/ui/lookup/NuvKeyEdit';
import { type OpenSlip, SERIES } from './openSlip';
import { KINDS } from './slip';

/**
 * The two fields that only display something still get an onChange, and this one ignores what it
 * is given.
 */
const nothing = () => {};

/** What the slip is called, and where it is worked. Once it is started, nothing of it changes. */
export function Info({ open, hidden }: { open: OpenSlip; hidden: boolean }) {
  const slip = useObservable(open.slip);
  const warehouses = useObservable(open.warehouses);
  const documents = useObservable(open.documents);
  // The key alone decides this. The number field gets the opposite as getDataOnStart, so that is
  // set only for a slip without a key.
  const readonly = !!slip._key;
  // An emptied number or description is stored as ''. An empty date or time is ignored, so the
  // slip keeps the one it had.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={hidden && styles.hidden}
      contentContainerStyle={styles.body}
    >
      <NuvTextInput label="Türü" value={KINDS[slip.turu]} readonly onChange={nothing} />
      <NuvTextInput
        label="Süreç"
        value={slip.surec === shelfSlipStates.open ? 'Açık' : 'Tamamlandı'}
        readonly
        onChange={nothing}
      />
      <NuvKeyEdit
        label="Fiş No"
        series={SERIES}
        readonly={readonly}
        getDataOnStart={!readonly}
        value={slip.fisno}
        onChange={fisno => open.change({ fisno: fisno ?? '' })}
        onAutomaticNumber={fisno => open.draw(fisno)}
        testID="fisno"
      />
      <NuvDatePicker
        label="Tarih"
        clearable={false}
        readonly={readonly}
        value={slip.tarih}
        onChange={tarih => tarih && open.change({ tarih })}
      />
      <NuvTimePicker
        label="Saat"
        clearable={false}
        readonly={readonly}
        value={slip.saat}
        onChange={saat => saat && open.change({ saat })}
      />
      <NuvTextInput
        label="Açıklama"
        readonly={readonly}
        value={slip.aciklama}
        onChange={aciklama => open.change({ aciklama: aciklama ?? '' })}
        testID="aciklama"
      />
      <NuvCombo
        label="Depo"
        // The documents are those of this warehouse.
        readonly={readonly || documents.length > 0}
        options={warehouses.map(([key, name]) => [keyText(key), name] as const)}
        value={keyText(slip._key_sis_depo)}
        onChange={_key_sis_depo => open.change({ _key_sis_depo })}
        testID="depo"
      />
    </ScrollView>
  );
}

/**
 * With display none the form stays mounted while it is hidden.
 */
const styles = StyleSheet.create({ hidden: { display: 'none' }, body: { padding: 12 } });
