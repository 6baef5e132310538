import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import type { ServiceFormWork } from '@/core/records/service';
import type { Decimal } from '@/core/records/values';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvNumberInput } from '@/ui/fields/NuvTextInput';

/** Key and name of a type of solution, such as "Parça değişti". */
export type SolutionChoice = [key: string, text: string];

/** What was done and how long it took. */
export interface WorkDone {
  /** Key of the solution's type. Undefined until the user has chosen one. */
  solution?: string;
  /** How long it took, in `unit`: "1.5". "" if the user has emptied it. */
  time: Decimal;
  /** 'S' hours, 'D' minutes. */
  unit: ServiceFormWork['harcananzamanturu'];
}

interface WorkDialogContent {
  /** The form's number, step and customer, for the user to read. */
  about: string;
  solutions: readonly SolutionChoice[];
}

const TITLE = 'Yapılan İşlem';

/**
 * Asks the user which solution he has used and how long that took. He has to choose a solution; the time is an hour
 * until he changes it.
 */
export const openWorkDialog = (content: WorkDialogContent): Promise<WorkDone | undefined> =>
  openDialog<WorkDone>(TITLE, close => <WorkDialog {...content} close={close} />);

function WorkDialog({ about, solutions, close }: WorkDialogContent & { close: (work?: WorkDone) => void }) {
  const [work, setWork] = useState<WorkDone>({ time: '1', unit: 'S' });
  const changeWork = (part: Partial<WorkDone>) => setWork(now => ({ ...now, ...part }));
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
        onChange={solution => changeWork({ solution })}
      />
      <View style={styles.time}>
        <View style={styles.half}>
          <NuvNumberInput
            label="Harcanan Zaman"
            decimals={2}
            value={work.time}
            onChange={time => changeWork({ time: time ?? '' })}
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
            onChange={unit => changeWork({ unit })}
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
