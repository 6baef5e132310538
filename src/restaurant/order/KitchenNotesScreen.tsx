/*
 * Lets a waiter compose the kitchen notes of one dish from ready-made notes, ingredients to leave
 * out and free text. The screen opens with the choice passed in and keeps its own copy in one
 * state object, which every control changes through the same function. Only the save button hands
 * the result back, together with its wording; going back passes through a confirmation check
 * first.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { type Key, sameKey } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { toBigOrZero } from '@/core/numbers';
import type { KitchenNote, LeftOutIngredient } from '@/core/records/restaurant';
import { translate } from '@/core/translate';
import { formatMoney } from '@/restaurant/shared/amounts';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { useLeaveWithConfirmation } from '@/ui/dialogs/leaveScreen';
import { NuvCheckBox } from '@/ui/fields/NuvSwitch';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { describeNotes } from './kitchenNotes';

/** What the kitchen is told about one dish. */
export interface ChosenNotes {
  /**
   * The note picked last comes first.
   */
  _key_rst_siparisnotu: Key[];
  /**
   * Holds what is left out, so a ticked ingredient on the screen is one that is not in this list.
   */
  __cikarilacakurunler: LeftOutIngredient[];
  digersiparisnotlari: string;
  /** All of it in words. */
  notlar?: string;
}
/**
 * The inherited fields are the choice to start from. A `notlar` passed in is not taken over, as
 * the wording is made anew on saving.
 */
interface Props extends ChosenNotes {
  componentId: string;
  title: string;
  dish: string;
  siparisnotlarilist: KitchenNote[];
  urunicerik: LeftOutIngredient[];
}

/**
 * Buttons and toggling both compare through `sameKey`, so what looks chosen is also what a tap
 * removes.
 */
const has = (keys: readonly Key[], key: unknown) => keys.some(one => sameKey(one, key));
/**
 * Zero or less adds nothing to the note's button, whose text is then trimmed of the trailing
 * space.
 */
const extraPrice = (value: unknown): string => (toBigOrZero(value).gt(0) ? `[+${formatMoney(value)}]` : '');

/** Waiters pick what the kitchen is told about a dish. Hands back `ChosenNotes`, undefined if they leave. */
export function KitchenNotesScreen({
  componentId,
  title,
  dish,
  siparisnotlarilist,
  urunicerik,
  ...start
}: Props) {
  const [notes, setNotes] = useState<ChosenNotes>({
    _key_rst_siparisnotu: start._key_rst_siparisnotu,
    __cikarilacakurunler: start.__cikarilacakurunler,
    digersiparisnotlari: start.digersiparisnotlari,
  });
  // State without a setter keeps the very first object for as long as the screen lives.
  const [first] = useState(notes);
  // Compares objects, not contents: `change` builds a new object each time, so a note picked and
  // dropped again still counts as a change. Editing `notes` in place would go unnoticed here.
  const leave = useLeaveWithConfirmation(componentId, () => notes !== first);
  const { _key_rst_siparisnotu: chosen, __cikarilacakurunler: without } = notes;
  // Lays the part over the notes of the current render, so the fields not named keep their values.
  const change = (part: Partial<ChosenNotes>) => setNotes({ ...notes, ...part });
  // With 4 chosen, a tap on 7 gives [7, 4], and a further tap on 4 leaves [7].
  const toggleNote = ({ _key }: KitchenNote) =>
    change({
      _key_rst_siparisnotu: has(chosen, _key) ? chosen.filter(key => !sameKey(key, _key)) : [_key, ...chosen],
    });
  // Names follow the order of the offered list, not that of the taps. A chosen key missing from
  // that list adds no name, though the key itself is still handed back.
  const inWords = () =>
    describeNotes({
      ...notes,
      names: siparisnotlarilist.filter(({ _key }) => has(chosen, _key)).map(({ aciklama }) => aciklama),
    });
  // Works in reverse to the checkbox: unticking adds the ingredient to those left out, ticking
  // takes it off again. The whole record is kept, not just its key.
  const togglePart = (part: LeftOutIngredient) =>
    change({
      __cikarilacakurunler: without.some(one => sameKey(one._key, part._key))
        ? without.filter(one => !sameKey(one._key, part._key))
        : [...without, part],
    });

  return (
    <View style={styles.screen}>
      <NuvNavbar title={title} onBack={leave} />
      <ScrollView contentContainerStyle={styles.page} keyboardShouldPersistTaps="handled">
        <Text style={styles.dish}>{dish}</Text>
        {siparisnotlarilist.length ? <Text style={styles.heading}>{translate._('Not / Çeşni')}</Text> : null}
        <View style={styles.notes}>
          {siparisnotlarilist.map(note => (
            <NuvButton
              key={String(note._key)}
              text={`${note.aciklama} ${extraPrice(note.ekmalzemefiyat)}`.trim()}
              icon={has(chosen, note._key) ? 'checkmark' : undefined}
              color={has(chosen, note._key) ? colors.ACTIONPOSITIVE : colors.DISABLEDBACKGROUND}
              textColor={has(chosen, note._key) ? colors.TEXTLIGHT : colors.TEXTDARK}
              onPress={() => toggleNote(note)}
            />
          ))}
        </View>
        {urunicerik.length ? <Text style={styles.heading}>{translate._('Ürün İçeriği')}</Text> : null}
        {urunicerik.map(part => (
          <NuvCheckBox
            key={String(part._key)}
            label={part.stokaciklama}
            value={!without.some(one => sameKey(one._key, part._key))}
            onChange={() => togglePart(part)}
          />
        ))}
        <NuvTextInput
          label="Diğer Notlar"
          value={notes.digersiparisnotlari}
          onChange={text => change({ digersiparisnotlari: text })}
        />
      </ScrollView>
      <View style={styles.foot}>
        <NuvButton
          text={translate._('Kaydet')}
          icon="checkmark"
          color={colors.ACTIONPOSITIVE}
          onPress={() => navigation.closeWithAnswer(componentId, { ...notes, notlar: inWords() })}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  page: { padding: 16, gap: 8 },
  dish: { fontSize: fonts.FONTSIZEHEADERTEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  heading: { paddingTop: 8, fontSize: fonts.FONTSIZETEXTMODAL, fontWeight: 'bold', color: colors.TEXTDARK },
  notes: { flexDirection: 'row', flexWrap: 'wrap', gap: 8 },
  foot: { padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
});
