import { useContext } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { navigation } from '@/core/navigation';
import { translate } from '@/core/translate';
import type { Point } from '@/platform/location';
import { NuvButton } from '../buttons/NuvButton';
import { type FieldProps, FieldShell, ReadOnlyStyle, ReadOnlyText } from '../fields/Field';
import { NuvNumberInput } from '../fields/NuvTextInput';

type Coordinate = string | number | null | undefined;
/** x is the latitude, y the longitude. */
interface Coordinates {
  x: Coordinate;
  y: Coordinate;
}

/** Some ten centimetres; the server keeps no more. It keeps texts, as typing gives them. */
const roundDegrees = (degrees: number) => String(Number(degrees.toFixed(6)));

const toPoint = ({ x, y }: Coordinates) => ({ latitude: x || 0, longitude: y || 0 });

export function NuvCoordinate(p: FieldProps<Coordinates>) {
  return useContext(ReadOnlyStyle) ? <CoordinateText {...p} /> : <CoordinateInput {...p} />;
}

/** To look at: on the map too. */
function CoordinateText(p: FieldProps<Coordinates>) {
  const showMap = () =>
    navigation.push('NuvMap', { title: p.label, coords: toPoint(p.value), doNotShowOkIcon: true });
  return (
    <FieldShell
      {...p}
      actions={[{ icon: 'map', label: 'Harita', worksWhenReadOnly: true, onPress: showMap }]}
    >
      <ReadOnlyText text={`${p.value.x}, ${p.value.y}`} testID={p.testID} />
    </FieldShell>
  );
}

function CoordinateInput(p: FieldProps<Coordinates>) {
  function change(part: Partial<Coordinates>, isFinished?: boolean) {
    const next = { ...p.value, ...part };
    if (isFinished) p.onDone?.(next);
    else p.onChange(next);
  }

  async function openMap() {
    const point = await navigation.openScreen<Point>('NuvMap', { title: p.label, coords: toPoint(p.value) });
    if (!point) return;
    const picked = { x: roundDegrees(point.latitude), y: roundDegrees(point.longitude) };
    change(picked);
    change(picked, true);
  }

  const input = (name: 'x' | 'y') => (
    <NuvNumberInput
      label={`${name.toUpperCase()}:`}
      labelAtLeft
      placeholder="0.0"
      readonly={p.readonly}
      testID={p.testID && `${p.testID}-${name}`}
      value={p.value[name]}
      onChange={value => change({ [name]: value })}
      onDone={value => change({ [name]: value }, true)}
      style={styles.input}
    />
  );
  return (
    <View role="group" accessibilityLabel={translate._(p.label)} style={[styles.field, p.style]}>
      {p.hideLabel ? null : (
        <Text style={styles.label}>
          {p.mandatory ? <Text style={styles.star}>* </Text> : null}
          {translate._(p.label)}
        </Text>
      )}
      <View style={styles.row}>
        <View style={styles.inputs}>
          {input('x')}
          {input('y')}
        </View>
        <NuvButton
          icon="map"
          label={`${translate._(p.label)}: ${translate._('Harita')}`}
          disabled={p.readonly}
          onPress={() => void openMap()}
          style={styles.map}
        />
      </View>
      {p.error ? (
        <Text role="alert" style={styles.error}>
          {translate._(p.error)}
        </Text>
      ) : null}
    </View>
  );
}

const styles = StyleSheet.create({
  field: { marginBottom: 12, gap: 4 },
  label: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTDARK, fontWeight: '600' },
  star: { color: colors.TEXTERROR },
  error: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.TEXTERROR },
  row: { flexDirection: 'row', gap: 8 },
  inputs: { flex: 1, gap: 8 },
  input: { marginBottom: 0 },
  map: { width: 64 },
});
