import { useEffect, useRef, useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { toBigOrZero } from '@/core/numbers';
import { useObservable } from '@/core/observable';
import { translate } from '@/core/translate';
import { isTreat } from '@/restaurant/shared/amounts';
import { hasRestaurantRight } from '@/restaurant/shared/restaurantData';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { DialogBox, openDialog } from '@/ui/dialogs/dialogs';
import { widestWordWidth } from '@/ui/page/textWidth';
import type { PendingOrder } from './pendingOrder';

/**
 * Shows how a dish can be ordered: portion, treat, when it comes. Each tap changes the line at once, and the dialog
 * stays open. `openNotes`: opens its notes to the kitchen.
 */
export const showLineActions = (order: PendingOrder, kalemid: number, openNotes: OpenNotes) =>
  openDialog<void>('İşlemler', close => (
    <ActionsDialog order={order} kalemid={kalemid} openNotes={openNotes} close={() => close()} />
  ));

/** Opens a dish's notes, and returns whether they were opened. `isWanted`: whether the dialog is still open. */
type OpenNotes = (isWanted: () => boolean) => Promise<boolean>;

interface Props {
  order: PendingOrder;
  kalemid: number;
  openNotes: OpenNotes;
  close: () => void;
}

const COURSES = ['0', '1', '2', '3', '4'];

function ActionsDialog({ order, kalemid, openNotes, close }: Props) {
  const line = useObservable(order.lines).find(one => one.kalemid === kalemid);
  const [isAsking, setAsking] = useState(false);
  const isOpen = useRef(true);
  useEffect(() => {
    isOpen.current = true;
    return () => {
      isOpen.current = false;
    };
  }, []);
  if (!line) return null;
  async function askNotes() {
    setAsking(true);
    if (await openNotes(() => isOpen.current)) close();
    setAsking(false);
  }
  const { parameters } = order.place.restaurantData;
  const change = (part: Partial<typeof line>) => () => order.changeLine(kalemid, part);
  const timing: [string, string][] = [
    ['Ö', 'Önce'],
    ['S', 'Sonra'],
    ['N', 'Normal'],
  ];
  return (
    <DialogBox
      title={line.stokaciklamasi}
      buttons={[{ text: 'Kapat', color: colors.LISTGRAYDARK, onPress: close }]}
    >
      <View style={styles.rows}>
        {parameters.hasKitchenNotes ? (
          <NuvButton
            text={translate._('Not / Çeşni')}
            icon="create"
            color={colors.NUVLOGOORANGE}
            disabled={isAsking}
            onPress={() => void askNotes()}
          />
        ) : null}
        {parameters.portions.length ? (
          <View style={styles.row}>
            {parameters.portions.map(({ factor, label }) => (
              <ChoiceButton
                key={label}
                text={label}
                chosen={toBigOrZero(line.porsiyon).eq(toBigOrZero(factor))}
                onPress={change({ porsiyon: factor })}
              />
            ))}
          </View>
        ) : null}
        {parameters.hasTiming ? (
          <View style={styles.row}>
            {hasRestaurantRight('18') ? (
              <ChoiceButton
                text="İkram"
                chosen={isTreat(line)}
                onPress={change({ indirimorani: isTreat(line) ? '0' : '100' })}
              />
            ) : null}
            {parameters.hasCourses
              ? null
              : timing.map(([key, text]) => (
                  <ChoiceButton
                    key={key}
                    text={text}
                    chosen={line.siparisgeliszamani === key}
                    onPress={change({ siparisgeliszamani: key })}
                  />
                ))}
          </View>
        ) : null}
        {parameters.hasCourses ? (
          <>
            <Text style={styles.caption}>{translate._('Marş Süreci')}</Text>
            <View style={styles.row}>
              {COURSES.map(mars => (
                <ChoiceButton
                  key={mars}
                  text={`M${mars}`}
                  chosen={line.mars === mars}
                  onPress={change({ mars })}
                />
              ))}
            </View>
          </>
        ) : null}
      </View>
    </DialogBox>
  );
}

/** Shows a button that looks pressed when it is chosen. */
export const ChoiceButton = ({
  text,
  chosen,
  onPress,
}: {
  text: string;
  chosen: boolean;
  onPress: () => void;
}) => (
  <NuvButton
    text={translate._(text)}
    testID={text}
    label={chosen ? `${translate._(text)}, ${translate._('seçili')}` : translate._(text)}
    color={chosen ? colors.ACTIONPOSITIVE : colors.DISABLEDBACKGROUND}
    textColor={chosen ? colors.TEXTLIGHT : colors.TEXTDARK}
    style={[
      styles.choice,
      { minWidth: Math.max(48, 10 + widestWordWidth(translate._(text), fonts.FONTSIZEBUTTON, true)) },
    ]}
    onPress={onPress}
  />
);

const styles = StyleSheet.create({
  rows: { gap: 12 },
  row: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  choice: { flex: 1, paddingHorizontal: 4 },
  caption: { fontSize: fonts.FONTSIZETEXT, fontWeight: 'bold', color: colors.TEXTMODAL },
});
