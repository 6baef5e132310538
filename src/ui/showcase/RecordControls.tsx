/*
 * Renders lookups, a key field, a coordinate field, scanners, a signature, a file picker and a
 * chart, with sample data. Fields made with bind share one values object. The scanner, the file
 * picker and the order number dialog all write to code instead, which appears as the text of a
 * button, so the latest result replaces the one before. A signature goes to its own state and is
 * shown as an image.
 */
import { useState } from 'react';
import { Image, View } from 'react-native';
import { navigation } from '@/core/navigation';
import { files } from '@/platform/files';
import { NuvAccordion } from '@/ui/accordion/NuvAccordion';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { BarChart } from '@/ui/charts/BarChart';
import { askForText } from '@/ui/dialogs/dialogs';
import { NuvImageField } from '@/ui/lookup/NuvImageField';
import { NuvKeyEdit } from '@/ui/lookup/NuvKeyEdit';
import { NuvLookup } from '@/ui/lookup/NuvLookup';
import { NuvMultiLookup } from '@/ui/lookup/NuvMultiLookup';
import { NuvCoordinate } from '@/ui/map/NuvCoordinate';
import { CodeCamera } from '@/ui/scanner/CodeCamera';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import { askSignature } from '@/ui/signature/askSignature';

const brand = { targetscreenid: 'scf2190', targetresultkey: 'kod', infofields: ['marka'] };
const series = { table_name: 'scf_sayimfisi', column_name: 'fisno', statu: 2 };
/**
 * The dotted first value spells the nesting, three levels deep: 1.2.1 belongs under 1.2, and that
 * under 1.
 */
const kinds = [
  ['1', 10, 'Satış Fişleri'],
  ['1.1', 11, 'Toptan Satış'],
  ['1.2', 12, 'Perakende'],
  ['1.2.1', 121, 'Mağaza'],
  ['1.2.2', 122, 'İnternet'],
  ['2', 20, 'Devir Fişi'],
];

/**
 * satilan and bos add up to 50, so no satilan may exceed 50 or bos turns negative. The first row
 * becomes tarih "1.03", satilan 12, kalan 0, bos 38. The fifth has satilan 50 and bos 0.
 */
const occupancy = [12, 30, 24, 41, 50, 38, 20, 9].map((satilan, day) => ({
  tarih: `${day + 1}.03`,
  satilan,
  kalan: day,
  bos: 50 - satilan,
}));

/** Shows the showcase's controls that need the server's lists, the camera or the map. */
export function RecordControls() {
  // Only these two fields start with a value; the others read undefined until their first change.
  // The 11 is the second value of row 1.1 in kinds.
  const [values, setValues] = useState<Record<string, any>>({
    checked: [11],
    place: { x: 41.0082, y: 28.9784 },
  });
  const [code, setCode] = useState('');
  const [scanning, setScanning] = useState(false);
  // A complete data URI, since askSignature returns bare Base64. Cancelling leaves the previous
  // signature in place.
  const [signed, setSigned] = useState('');
  // Ties a field to one key of values: bind('checked') first gives the value [11], and its
  // onChange replaces just that key.
  const bind = (name: string) => ({
    value: values[name],
    // Starts from the latest state, not from the rendered one, so two fields that change before
    // the next render don't undo each other.
    onChange: (value: any) => setValues(before => ({ ...before, [name]: value })),
  });
  return (
    <View style={{ gap: 8 }}>
      <NuvLookup {...bind('brand')} {...brand} label="Marka" mandatory />
      <NuvLookup
        {...brand}
        label="Kilitli Marka"
        readonly
        value={{ _key: 1, kod: 'M-042', marka: 'Taşılgaz' }}
        onChange={() => {}}
      />
      <NuvMultiLookup {...bind('brands')} {...brand} label="Markalar" />
      <NuvKeyEdit {...bind('number')} series={series} label="Fiş No" />
      <NuvCoordinate {...bind('place')} label="Konum" />
      <NuvAccordion {...bind('checked')} widgetinit={kinds} label="Fiş Türleri" />
      <NuvImageField icon="attach" label="Dosya Seç" callbackMessage="dosyasec" onPress={setCode} />
      <NuvButton
        text={scanning ? 'Kamera Kapat' : 'Kamera Aç'}
        icon="barcode-scan"
        onPress={() => setScanning(!scanning)}
      />
      {scanning ? (
        <NuvBarkod
          style={{ width: 200, height: 200 }}
          finderWidth={160}
          finderHeight={90}
          barcodeReceived={({ data }) => setCode(data)}
        />
      ) : null}
      <NuvButton
        text={code || 'Sipariş no sor'}
        onPress={() =>
          void askForText({
            title: 'Sipariş Belge Numarası',
            // A scanned code goes to the dialog through write. The button's text changes only once
            // the dialog has answered.
            renderAboveField: write => <CodeCamera onCode={write} />,
          }).then(answer => setCode(String(answer)))
        }
      />
      <NuvButton
        text="İmza al"
        onPress={() => void askSignature().then(png => png && setSigned(`data:image/png;base64,${png}`))}
      />
      {signed ? (
        <Image
          source={{ uri: signed }}
          resizeMode="contain"
          accessibilityLabel="İmza"
          style={{ height: 120 }}
        />
      ) : null}
      <NuvButton
        text="Dosya al"
        onPress={() =>
          void files
            .pick()
            .then(file => file && setCode(`${file.name} ${file.size} ${file.base64.slice(0, 8)}`))
        }
      />
      <BarChart
        title="Doluluk"
        rows={occupancy}
        labelOf={day => day.tarih}
        valueFields={['satilan', 'kalan', 'bos']}
        colors={['#adcbe3', '#63ace5', '#f4f4f4']}
        height={200}
      />
      <NuvButton
        text="Fotoğraflar"
        onPress={() => navigation.push('NuvImageManager', { _key_kayit: 1, kayitturu: 'scf_stokkart' })}
      />
    </View>
  );
}
