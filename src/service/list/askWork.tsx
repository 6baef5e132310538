/*
 * Opens a dialog that collects a solution, a duration and its unit, and hands them back through a
 * promise. The entries live in one state object inside the dialog and reach the caller only when
 * "Tamam" passes that object to `close`.
 */
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';

export type Solution = [key: string, text: string];

/** What was done and how long it took. */
export interface Work {
  /**
   * Key of the chosen entry in `solutions`; undefined until the user picks one, which keeps
   * "Tamam" disabled.
   */
  solution?: string;
  /**
   * Decimal text counted in `unit`, such as "1.5"; "" once the field has been emptied.
   */
  time: string;
  /**
   * 'S' is hours (Saat), 'D' minutes (Dakika).
   */
  unit: 'S' | 'D';
}

interface Question {
  /** Which form it is about. */
  about: string;
  solutions: readonly Solution[];
}

const TITLE = 'Yapılan İşlem';

/**
 * Resolves to undefined after "Kapat"; `changeProcess` then stops before it sends anything.
 */
export const askWork = (question: Question): Promise<Work | undefined> =>
  openDialog<Work>(TITLE, close => <WorkDialog {...question} close={close} />);

function WorkDialog({ about, solutions, close }: Question & { close: (work?: Work) => void }) {
  // Starts at one hour, so choosing a solution is enough to confirm.
  const [work, setWork] = useState<Work>({ time: '1', unit: 'S' });
  // Merges into the latest state, so changing the unit keeps the time and solution already
  // entered.
  const change = (part: Partial<Work>) => setWork(now => ({ ...now, ...part }));
  return (
    <DialogBox
      title={TITLE}
      buttons={[
        {
          text: 'Tamam',
          color: colors.ACTIONPOSITIVE,
          disabled: !work.solution,
          onPress: () => close(work),
        },
        { text: 'Kapat', color: colors.ACTIONNEGATIVE, onPress: () => close() },
      ]}
    >
      <Text style={styles.about}>{about}</Text>
      <NuvCombo
        label="Tanımlı Çözümler"
        mandatory
        options={solutions}
        value={work.solution}
        onChange={solution => change({ solution })}
      />
      <View style={styles.time}>
        <View style={styles.half}>
          <NuvNumberInput
            label="Harcanan Zaman"
            decimals={2}
            value={work.time}
            onChange={time => change({ time: time ?? '' })}
          />
        </View>
        <View style={styles.half}>
          <NuvCombo
            label="Zaman Türü"
            options={[
              ['S', 'Saat'],
              ['D', 'Dakika'],
            ]}
            value={work.unit}
            onChange={unit => change({ unit })}
          />
        </View>
      </View>
    </DialogBox>
  );
}

const styles = StyleSheet.create({
  about: { fontWeight: 'bold', fontSize: fonts.FONTSIZETEXT, color: colors.TEXTDARK, marginBottom: 12 },
  time: { flexDirection: 'row', gap: 8 },
  half: { flex: 1 },
});
