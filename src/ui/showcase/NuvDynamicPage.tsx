/*
 * Renders two date and time fields and two lookups whose values live in this component's own
 * state. Each field is controlled: it gets its value from a state variable and hands the new one
 * to the matching setter, so a change shows only after the next render.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, View } from 'react-native';
import { colors } from '@/core/colors';
import { today } from '@/core/days';
import { navigation } from '@/core/navigation';
import { NuvDatePicker, NuvTimePicker } from '@/ui/fields/NuvDatePicker';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { NuvNavbar } from '@/ui/page/NuvNavbar';

/**
 * Spread into both lookups. The result key and info field match properties of SAMPLE.
 */
const account = { targetscreenid: 'scf1100', targetresultkey: 'carikartkodu', infofields: ['unvan'] };
const SAMPLE = { _key: '_keydefault', carikartkodu: 'carikartkodudefault', unvan: 'unvandefault' };

/** Shows a sample page that holds the values of its fields itself, without a form. */
export function NuvDynamicPage({ componentId }: { componentId: string }) {
  const [day, setDay] = useState<string | null | undefined>(today());
  // Starts undefined, so the time field is first shown without a value, unlike the date.
  const [time, setTime] = useState<string | null>();
  const [accounts, setAccounts] = useState<object[]>([]);
  const [one, setOne] = useState<object | null>(SAMPLE);
  return (
    <View style={styles.page}>
      <NuvNavbar title="Dinamik" onBack={() => navigation.pop(componentId)} />
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.fields}>
        <NuvDatePicker labelAtLeft label="Tarih" value={day} onChange={setDay} />
        <NuvTimePicker labelAtLeft label="Saat" value={time} onChange={setTime} />
        <NuvMultiLookup {...account} labelAtLeft label="Cari" value={accounts} onChange={setAccounts} />
        <NuvLookup {...account} labelAtLeft label="CariLokup" value={one} onChange={setOne} />
      </ScrollView>
    </View>
  );
}

/**
 * The fields fill a narrow screen but stop at 640: on a width of 1000, 180 stays free on both
 * sides.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  fields: { padding: 16, width: '100%', maxWidth: 640, alignSelf: 'center' },
});
