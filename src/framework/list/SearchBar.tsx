import { type ComponentRef, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, TextInput, useWindowDimensions, View } from 'react-native';
import { colors } from '@/core/colors';
import { formatDay } from '@/core/days';
import { fonts } from '@/core/fonts';
import { ScreenIdContext, useFrontScreenId } from '@/core/navigation';
import { formatNumber } from '@/core/numbers';
import { turkishToUpperCase } from '@/core/text';
import { translate } from '@/core/translate';
import { textsByValue } from '@/framework/list/types';
import { choicesOfField, columnOf, type ListField, queryFields } from '@/framework/rows/listFields';
import { keyPressTime } from '@/platform/keyPressTime';
import { Icon } from '@/ui/buttons/Icon';
import { pressInProps, runAfterPress } from '@/ui/fields/afterPress';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { selectOnFocusProps, selectTextOnFocus } from '@/ui/fields/selectOnFocus';
import { columnCount } from '@/ui/page/columns';
import { KeyStream } from '@/ui/scanner/keyStream';
import { NuvBarkod } from '@/ui/scanner/NuvBarkod';
import { useCodesForOrdinaryField, useFocusWithoutKeyboard } from '@/ui/scanner/useCodeField';
import type { IconName } from '@/utils/images/icons';
import type { UserFilter } from './listMemory';
import type { ListModel } from './listModel';
import { amountRange, dayRange } from './listRequest';
import type { ListState } from './listState';
import { openFiltersPage, openOptionsPage, openSortsPage } from './openListPages';

function ToolButton({
  icon,
  label,
  active,
  onPress,
  testID,
  tabIndex,
}: {
  icon: IconName;
  label: string;
  active?: boolean;
  onPress: () => void;
  testID?: string;
  tabIndex?: -1;
}) {
  return (
    <Pressable
      role="button"
      tabIndex={tabIndex}
      accessibilityLabel={translate._(label) + (active ? `, ${translate._('etkin')}` : '')}
      testID={testID}
      onPress={onPress}
      style={({ pressed }) => [styles.tool, pressed && styles.pressed]}
    >
      <Icon name={icon} size={24} color={active ? colors.NUVLOGORED : colors.BUTTONDARK} />
    </Pressable>
  );
}

/**
 * Draws the search field, the buttons for sorts, filters, options and the camera, and what the rows are restricted to.
 */
export function NuvListSearchBar({ model, state }: { model: ListModel; state: ListState }) {
  const box = useRef<ComponentRef<typeof TextInput>>(null);
  const [draft, setDraft] = useState<string>();
  /** The typed text, for functions that run before the next drawing. Undefined while nobody types. */
  const typedText = useRef<string>(undefined);
  const { isKeyboardHidden, focusForScanner, onPressIn } = useFocusWithoutKeyboard(box, false);
  /** True while the field waits for codes of a scanner. */
  const expectsCodes = useRef(Boolean(model.body.scan));
  const selectedCount = state.selected.length;
  const screen = useContext(ScreenIdContext);
  const isFront = useFrontScreenId() === screen;
  useEffect(() => {
    if (selectedCount || isFront) awaitCodeIfScanning();
  }, [selectedCount, isFront]);
  useCodesForOrdinaryField(box, isFront && Boolean(model.body.scan), finishEditing);
  const onScan = useRef((_: string) => {});
  const [keys] = useState(
    () => new KeyStream({ onTyping() {}, onTyped() {}, onScanned: code => onScan.current(code) }),
  );
  useLayoutEffect(() => {
    // Not all scanners send a return key after a code. Texts without digits can also be typed quickly by hand.
    onScan.current = code => {
      if (!model.body.scan || !/^\d{5,}$/.test(code)) return;
      setText(code);
      submit();
    };
  });
  const [isCameraOpen, setCameraOpen] = useState(false);
  const [codeType, setCodeType] = useState(model.body.scan?.codeTypes?.[0] ?? '');
  const isEditing = draft !== undefined;
  // These buttons disappear when the field loses the focus. If the Tab key reached them, the focus would be lost.
  const tabIndexWhileEditing = isEditing ? -1 : undefined;
  // On phones the typed text needs the width of the buttons. With a mouse the field has the focus from the start, so
  // they stay.
  const isNarrow = columnCount(useWindowDimensions().width) === 1;
  const codeTypes = model.body.scan?.codeTypes ?? [];
  const { fieldListCode, hasOptionsPage = fieldListCode !== false || model.options.all.length > 0 } =
    model.body;

  function setText(text: string | undefined) {
    typedText.current = text;
    setDraft(text);
  }
  /**
   * Searches for what was typed. Leaving the field, the return key and the search button all call it for the same text,
   * which is searched only once.
   */
  function finishEditing(text = typedText.current) {
    keys.takeText();
    if (text === undefined) return;
    setText(undefined);
    // The user has chosen a type of code, and a hand scanner types into the field: the text is a code of that type.
    if (isCameraOpen && codeTypes.length > 1 && text.trim())
      void model.searchByCode(text.trim(), { codeType });
    else model.searchFor(text);
  }
  /** Ends the input and, if the list understands codes, waits for the next one. */
  function submit() {
    box.current?.blur();
    expectsCodes.current = Boolean(model.body.scan);
    awaitCodeIfScanning();
  }
  /** Puts the focus into the field if codes are expected: whoever scans goes on scanning. */
  function awaitCodeIfScanning() {
    if (expectsCodes.current) focusForScanner();
  }
  return (
    <View>
      <View style={styles.bar}>
        <View style={[styles.field, isEditing && styles.focused]}>
          <TextInput
            ref={box}
            testID="list-page-search"
            accessibilityLabel={translate._('Ara')}
            placeholder={turkishToUpperCase(translate._('arama yap'), 'firstletter')}
            placeholderTextColor={colors.TEXTINPUTPPLACEHOLDER}
            value={draft ?? state.searchText}
            onChangeText={text => {
              setText(text);
              // The text before was selected, so the first key has replaced it.
              const before = text.length === 1 ? '' : (draft ?? state.searchText);
              keys.applyFieldText(before, text, keyPressTime(text.slice(-1)) ?? performance.now());
            }}
            onFocus={event => {
              if (!isKeyboardHidden) setText(state.searchText);
              selectTextOnFocus(event);
            }}
            {...pressInProps(onPressIn)}
            // If the user leaves the field by tapping a row, that row opens before the search removes it.
            onBlur={() => runAfterPress(finishEditing, true)}
            onSubmitEditing={submit}
            showSoftInputOnFocus={!isKeyboardHidden}
            submitBehavior="submit"
            blurOnSubmit={false}
            {...selectOnFocusProps}
            autoCorrect={false}
            autoCapitalize="none"
            returnKeyType="search"
            style={styles.input}
          />
          {isEditing || state.searchText ? (
            <ToolButton
              icon="close"
              label="Aramayı temizle"
              tabIndex={tabIndexWhileEditing}
              onPress={() => {
                finishEditing('');
                box.current?.blur();
              }}
            />
          ) : null}
        </View>
        {model.body.scan ? (
          <ToolButton
            icon="barcode-scan"
            label="Barkod Oku"
            active={isCameraOpen}
            onPress={() => setCameraOpen(!isCameraOpen)}
          />
        ) : null}
        {isEditing ? (
          <ToolButton
            icon="search"
            label="Ara"
            tabIndex={tabIndexWhileEditing}
            onPress={() => box.current?.blur()}
          />
        ) : null}
        {isEditing && isNarrow ? null : (
          <>
            {model.body.fieldListCode === false ? null : (
              <>
                <ToolButton
                  icon="swap"
                  label="Sıralama"
                  active={state.sorts.length > 0}
                  onPress={() => openSortsPage(model)}
                />
                <ToolButton
                  icon="filter"
                  label="Filtreler"
                  testID="list-filter"
                  active={state.filters.length > 0}
                  onPress={() => openFiltersPage(model)}
                />
              </>
            )}
            {hasOptionsPage ? (
              <ToolButton icon="options" label="Diğer" onPress={() => openOptionsPage(model)} />
            ) : null}
          </>
        )}
      </View>
      {isCameraOpen ? (
        <View style={styles.scanner}>
          {codeTypes.length > 1 ? (
            <NuvCombo
              label="Tip Seçiniz"
              options={codeTypes.map(one => [one, one] as const)}
              value={codeType}
              onChange={setCodeType}
            />
          ) : null}
          <NuvBarkod
            cameraOpen
            style={styles.camera}
            finderWidth={220}
            finderHeight={110}
            barcodeReceived={({ data }) => model.searchByCode(data, { codeType })}
          />
        </View>
      ) : null}
      <RestrictionChips model={model} state={state} />
    </View>
  );
}

/** Returns a condition as a text to be shown as it is: "Tarih: 01.03.2026 – 31.03.2026". The last day is included. */
function describeFilter(
  { field, value }: UserFilter,
  fieldInfo: ListField | undefined,
  valueTexts: Record<string, string> | undefined,
): string {
  const title = translate._(fieldInfo?.title ?? field);
  const choice = fieldInfo && choicesOfField(fieldInfo, valueTexts).find(([key]) => String(key) === value);
  if (choice) return `${title}: ${choice[1]}`;
  const [from = '', to = ''] =
    fieldInfo?.tablefieldtype === 'date'
      ? dayRange.parse(value).map(formatDay)
      : fieldInfo?.tablefieldtype === 'numeric'
        ? amountRange.parse(value).map(end => formatNumber(end, 2))
        : [value, value];
  return `${title}: ${from === to ? from || value : `${from} – ${to}`.trim()}`;
}

/** Draws a button for everything that the user has restricted the rows to. A tap removes it. */
function RestrictionChips({ model, state }: { model: ListModel; state: ListState }) {
  const fields = queryFields(state.fields);
  const chips = [
    ...state.filters.map(filter => ({
      key: filter.field,
      text: describeFilter(
        filter,
        fields.find(field => columnOf(field) === filter.field),
        textsByValue(model.body.row.valueTexts?.[filter.field]),
      ),
      clear: () => model.setFilters(state.filters.filter(other => other !== filter)),
    })),
    ...model.options
      .activeRestrictions(state.list)
      .map(option => ({ ...option, key: `option/${option.key}` })),
  ];
  if (!chips.length) return null;
  return (
    <ScrollView
      horizontal
      style={styles.chips}
      contentContainerStyle={styles.chipRow}
      showsHorizontalScrollIndicator={false}
    >
      {chips.map(({ key, text, clear }) => (
        <Pressable
          key={key}
          role="button"
          accessibilityLabel={`${text}, ${translate._('filtreyi kaldır')}`}
          onPress={clear}
          style={styles.chip}
        >
          <Text style={styles.chipText}>{text}</Text>
          <Icon name="close" size={18} color={colors.TEXTLIGHT} />
        </Pressable>
      ))}
    </ScrollView>
  );
}

const styles = StyleSheet.create({
  bar: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 8,
    paddingVertical: 6,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  field: {
    flex: 1,
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 46,
    borderWidth: 1,
    borderRadius: 8,
    borderColor: colors.TEXTINPUTBORDER,
    backgroundColor: colors.TEXTINPUTBACKGROUND,
  },
  // The same as in forms: a thicker border would move the whole list.
  focused: { borderColor: colors.TEXTINFO, boxShadow: `0px 0px 0px 1px ${colors.TEXTINFO}` },
  input: {
    flex: 1,
    minWidth: 0,
    minHeight: 44,
    paddingHorizontal: 12,
    fontSize: fonts.FONTSIZETEXT,
    color: colors.TEXTINPUTTEXT,
    outlineWidth: 0,
    outlineStyle: 'solid',
  },
  tool: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center', borderRadius: 8 },
  pressed: { backgroundColor: colors.TIMEPICKERUNDERLAY },
  scanner: { padding: 8, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  camera: { height: 160, width: '100%' },
  chips: { flexGrow: 0, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  chipRow: { paddingHorizontal: 8, paddingBottom: 8, gap: 8 },
  chip: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
    minHeight: 44,
    paddingHorizontal: 12,
    borderRadius: 22,
    backgroundColor: colors.NUVLOGORED,
  },
  chipText: { color: colors.TEXTLIGHT, fontSize: fonts.FONTSIZESMALLTEXT },
});
