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

/** Returns degrees as a text with at most six decimals (some ten centimetres): the server stores no more. */
const roundDegrees = (degrees: number) => String(Number(degrees.toFixed(6)));

/** Returns the coordinates as a point, with 0 where one is empty. */
const toPoint = ({ x, y }: Coordinates) => ({ latitude: x || 0, longitude: y || 0 });

/** Lets the user type a latitude and longitude or choose them on a map. In a read-only form, shows them as text. */
export function NuvCoordinate(p: FieldProps<Coordinates>) {
  return useContext(ReadOnlyStyle) ? <CoordinateText {...p} /> : <CoordinateInput {...p} />;
}

/** Shows the coordinates as text, with a button that shows them on the map. */
function CoordinateText(p: FieldProps<Coordinates>) {
  /** Opens the map without the possibility to choose another point. */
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

/** Shows two number fields, and a button with which the user chooses a point on the map. */
function CoordinateInput(p: FieldProps<Coordinates>) {
  /** Passes on the changed coordinates: to `onDone` if the user has finished, otherwise to `onChange`. */
  function change(part: Partial<Coordinates>, isFinished?: boolean) {
    const next = { ...p.value, ...part };
    if (isFinished) p.onDone?.(next);
    else p.onChange(next);
  }

  /** Lets the user choose a point on the map and passes it on. Changes nothing if he leaves the map. */
  async function openMap() {
    const point = await navigation.openScreen<Point>('NuvMap', { title: p.label, coords: toPoint(p.value) });
    if (!point) return;
    const picked = { x: roundDegrees(point.latitude), y: roundDegrees(point.longitude) };
    change(picked);
    change(picked, true);
  }

  /** Returns the number field for one of the two coordinates. */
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
