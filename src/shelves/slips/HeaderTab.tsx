/*
 * Shows the header fields of a slip and writes each change straight back to the shared open
 * object, without a copy of its own. The fields therefore follow changes made elsewhere, such as
 * documents chosen in another tab, which lock the warehouse.
 */
import { ScrollView, StyleSheet } from 'react-native';
import { keyText } from '@/core/keys';
import { shelfSlipStates } from '@/core/methods';
import { useObservable } from '@/core/observable';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvKeyEdit } from '@/ui/lookup/NuvKeyEdit';
import { NUMBER_SERIES, type OpenShelfSlip } from './openShelfSlip';
import { SLIP_TITLES } from './slipHeader';

/**
 * Stands in for onChange on the two fields that are readonly in every state.
 */
const doNothing = () => {};

/** Number, date, description and warehouse of the slip. They can't be changed after it was started. */
export function HeaderTab({ open, hidden }: { open: OpenShelfSlip; hidden: boolean }) {
  const header = useObservable(open.header);
  const warehouses = useObservable(open.warehouses);
  const documents = useObservable(open.documents);
  // The slip gets its key when it is stored, and from then on all fields are locked.
  const readonly = !!header._key;
  // hidden only sets display to none, so the fields stay mounted and keep their state while
  // another tab is shown. A typed number goes to changeHeader but an automatic one to
  // setProposedNumber, so open can tell them apart. An emptied date or time is ignored and the
  // header keeps its last value, whereas an emptied number or description becomes ''. Warehouse
  // keys pass through keyText both in the options and in the value, since the combo has to find
  // one among the other.
  return (
    <ScrollView
      keyboardShouldPersistTaps="handled"
      style={hidden && styles.hidden}
      contentContainerStyle={styles.body}
    >
      <NuvTextInput label="Türü" value={SLIP_TITLES[header.turu]} readonly onChange={doNothing} />
      <NuvTextInput
        label="Süreç"
        value={header.surec === shelfSlipStates.open ? 'Açık' : 'Tamamlandı'}
        readonly
        onChange={doNothing}
      />
      <NuvKeyEdit
        label="Fiş No"
        series={NUMBER_SERIES}
        readonly={readonly}
        getDataOnStart={!readonly}
        value={header.fisno}
        onChange={fisno => open.changeHeader({ fisno: fisno ?? '' })}
        onAutomaticNumber={fisno => open.setProposedNumber(fisno)}
        testID="fisno"
      />
      <NuvDatePicker
        label="Tarih"
        clearable={false}
        readonly={readonly}
        value={header.tarih}
        onChange={tarih => tarih && open.changeHeader({ tarih })}
      />
      <NuvTimePicker
        label="Saat"
        clearable={false}
        readonly={readonly}
        value={header.saat}
        onChange={saat => saat && open.changeHeader({ saat })}
      />
      <NuvTextInput
        label="Açıklama"
        readonly={readonly}
        value={header.aciklama}
        onChange={aciklama => open.changeHeader({ aciklama: aciklama ?? '' })}
        testID="aciklama"
      />
      <NuvCombo
        label="Depo"
        // The chosen documents belong to this warehouse.
        readonly={readonly || documents.length > 0}
        options={warehouses.map(([key, name]) => [keyText(key), name] as const)}
        value={keyText(header._key_sis_depo)}
        onChange={_key_sis_depo => open.changeHeader({ _key_sis_depo })}
        testID="depo"
      />
    </ScrollView>
  );
}

/**
 * body is set on the content container, so the padding scrolls along with the fields.
 */
const styles = StyleSheet.create({ hidden: { display: 'none' }, body: { padding: 12 } });
