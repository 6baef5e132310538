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
import type { UserFilter } from './listMemory';
import type { ListModel, ListState } from './listModel';
import { amountRange, dayRange } from './listRequest';
import { openFiltersPage, openOptionsPage, openSortsPage } from './openListPages';

function ToolButton({
  icon,
  label,
  active,
  onPress,
  testID,
  tabIndex,
}: {
  icon: string;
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

/** The search field, the ways to sort, filter and options, and what is in force of them. */
export function NuvListSearchBar({ model, state }: { model: ListModel; state: ListState }) {
  const box = useRef<ComponentRef<typeof TextInput>>(null);
  const [draft, setDraft] = useState<string>();
  /** The same, for what comes after the present drawing. */
  const typed = useRef<string>(undefined);
  const { quiet, focusForScanner, onPressIn } = useFocusWithoutKeyboard(box, false);
  /** Codes are awaited: from the beginning where they can be looked up. */
  const scanned = useRef(Boolean(model.body.scan));
  const ticked = state.selected.length;
  const screen = useContext(ScreenIdContext);
  const isFront = useFrontScreenId() === screen;
  useEffect(() => {
    if (ticked || isFront) awaitCodeIfScanning();
  }, [ticked, isFront]);
  useCodesForOrdinaryField(box, isFront && Boolean(model.body.scan), finishEditing);
  const onScan = useRef((_: string) => {});
  const [keys] = useState(
    () => new KeyStream({ onTyping() {}, onTyped() {}, onScanned: code => onScan.current(code) }),
  );
  useLayoutEffect(() => {
    // Not all scanners end their codes with a return key. A word can be typed as fast as one.
    onScan.current = code => {
      if (!model.body.scan || !/^\d{5,}$/.test(code)) return;
      setText(code);
      submit();
    };
  });
  const [scanning, setScanning] = useState(false);
  const [mode, setMode] = useState(model.body.scan?.codeTypes?.[0] ?? '');
  const editing = draft !== undefined;
  // What goes when the field is left takes no focus from the Tab key: it would be lost with it.
  const passing = editing ? -1 : undefined;
  // A phone's width is for what is being typed; with a mouse the field has the focus from the start.
  const isNarrow = columnCount(useWindowDimensions().width) === 1;
  const modes = model.body.scan?.codeTypes ?? [];
  const { fieldListCode, hasOptionsPage = fieldListCode !== false || model.options.all.length > 0 } =
    model.body;

  function setText(text: string | undefined) {
    typed.current = text;
    setDraft(text);
  }
  // Leaving the field, the return key and the search icon all end one edit: it is searched for once.
  function finishEditing(text = typed.current) {
    keys.takeText();
    if (text === undefined) return;
    setText(undefined);
    // What a hand scanner types while a kind of code is chosen is one of that kind.
    if (scanning && modes.length > 1 && text.trim()) void model.searchByCode(text.trim(), mode);
    else model.searchFor(text);
  }
  function submit() {
    box.current?.blur();
    scanned.current = Boolean(model.body.scan);
    awaitCodeIfScanning();
  }
  /** Whoever scans goes on scanning, also after a tap on a row, or a look at what a code has opened. */
  function awaitCodeIfScanning() {
    if (scanned.current) focusForScanner();
  }
  return (
    <View>
      <View style={styles.bar}>
        <View style={[styles.field, editing && styles.focused]}>
          <TextInput
            ref={box}
            testID="list-page-search"
            accessibilityLabel={translate._('Ara')}
            placeholder={turkishToUpperCase(translate._('arama yap'), 'firstletter')}
            placeholderTextColor={colors.TEXTINPUTPPLACEHOLDER}
            value={draft ?? state.searchText}
            onChangeText={text => {
              setText(text);
              // What stood there was marked: the first key has taken its place.
              const before = text.length === 1 ? '' : (draft ?? state.searchText);
              keys.applyFieldText(before, text, keyPressTime(text.slice(-1)) ?? performance.now());
            }}
            onFocus={event => {
              if (!quiet) setText(state.searchText);
              selectTextOnFocus(event);
            }}
            {...pressInProps(onPressIn)}
            // A row that is tapped meanwhile opens before the search takes it away.
            onBlur={() => runAfterPress(finishEditing, true)}
            onSubmitEditing={submit}
            showSoftInputOnFocus={!quiet}
            submitBehavior="submit"
            blurOnSubmit={false}
            {...selectOnFocusProps}
            autoCorrect={false}
            autoCapitalize="none"
            returnKeyType="search"
            style={styles.input}
          />
          {editing || state.searchText ? (
            <ToolButton
              icon="close"
              label="Aramayı temizle"
              tabIndex={passing}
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
            active={scanning}
            onPress={() => setScanning(!scanning)}
          />
        ) : null}
        {editing ? (
          <ToolButton icon="search" label="Ara" tabIndex={passing} onPress={() => box.current?.blur()} />
        ) : null}
        {editing && isNarrow ? null : (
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
              <ToolButton icon="options-outline" label="Diğer" onPress={() => openOptionsPage(model)} />
            ) : null}
          </>
        )}
      </View>
      {scanning ? (
        <View style={styles.scanner}>
          {modes.length > 1 ? (
            <NuvCombo
              label="Tip Seçiniz"
              options={modes.map(one => [one, one] as const)}
              value={mode}
              onChange={setMode}
            />
          ) : null}
          <NuvBarkod
            cameraOpen
            style={styles.camera}
            finderWidth={220}
            finderHeight={110}
            barcodeReceived={({ data }) => model.searchByCode(data, mode)}
          />
        </View>
      ) : null}
      <RestrictionChips model={model} state={state} />
    </View>
  );
}

/** A condition in words: days, amounts and choices are said as they were picked. */
function describeFilter(
  { field, value }: UserFilter,
  fieldInfo: ListField | undefined,
  words: Record<string, string> | undefined,
): string {
  const title = translate._(fieldInfo?.title ?? field);
  const choice = fieldInfo && choicesOfField(fieldInfo, words).find(([key]) => String(key) === value);
  if (choice) return `${title}: ${choice[1]}`;
  const [from = '', to = ''] =
    fieldInfo?.tablefieldtype === 'date'
      ? dayRange.parse(value).map(formatDay)
      : fieldInfo?.tablefieldtype === 'numeric'
        ? amountRange.parse(value).map(end => formatNumber(end, 2))
        : [value, value];
  return `${title}: ${from === to ? from || value : `${from} – ${to}`.trim()}`;
}

/** All that the user has restricted the rows to; a tap takes it away. */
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
  // As the fields of a form: a thicker border would move the whole list.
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
