/*
 * Lets the user lay out a row as a grid of up to 15 cells and returns the result as a `RowDesign`.
 * The screen's state holds one flat array: the grid cells come first, then three spare ones for
 * putting something aside. The number of rows and columns only decides how many grid cells are
 * drawn and kept. `CellEditor` shows the chosen cell and reports each change as a whole new cell,
 * which `replaceCells` puts into the array. From that state `design` is worked out anew on every
 * render, so the preview, the stored design and the answer to the opening screen agree.
 */
import { useState } from 'react';
import { Pressable, ScrollView, StyleSheet, Text, View } from 'react-native';
import { colors } from '@/core/colors';
import { fonts } from '@/core/fonts';
import { showWhileSending } from '@/core/infoPanel';
import { deepCopy } from '@/core/json';
import { navigation, useUnsavedCheck } from '@/core/navigation';
import { translate } from '@/core/translate';
import { Icon } from '@/ui/buttons/Icon';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { askUser } from '@/ui/dialogs/dialogs';
import { NuvCombo } from '@/ui/fields/NuvCombo';
import { NuvTextInput } from '@/ui/fields/NuvTextInput';
import { NuvNavbar } from '@/ui/page/NuvNavbar';
import { cellText } from './cellText';
import { DesignedRow, textStyle } from './DesignedRow';
import type { Choice, FieldTypeMap } from './listFields';
import {
  emptyDesignCell,
  FIXED_TEXT,
  isCellEmpty,
  NO_FIELD,
  type NumberKind,
  type RowDesign,
  type RowDesignCell,
  SLOTS,
  type Slot,
} from './rowDesign';
import { saveListDesign } from './storedDesign';

interface Props {
  componentId: string;
  /** The name under which the design is stored: the list's code, or the form's code and the field of its lines. */
  screenName: string;
  /** The fields that can be shown, each `{ name: title }`. */
  labels: Record<string, string>[];
  /** The row that is shown as an example. */
  prototypeData?: Record<string, any>;
  /**
   * The type of each field by name. `cellText` formats by it, and a value whose type is 'numeric'
   * also gets a choice of number kind.
   */
  fieldTypeDict?: FieldTypeMap;
  /**
   * The screen starts with this design. It is only read when the state is created and again on
   * undo, so a later change of this prop doesn't touch what the user has done.
   */
  currentDesign?: RowDesign;
  defaultDesign?: RowDesign;
  /** True if the design is for the lines in a form. */
  line?: boolean;
}

/** Five lines of three cells. */
const GRID_CELLS = 15;
/** Cells below the grid, in which the user can put something aside. */
const SPARE_CELLS = 3;

/** Returns copies of the design's cells, filled up with empty ones, and the cells that are put aside. */
const createCells = (design: RowDesign | undefined, spare: RowDesignCell[] = []): RowDesignCell[] => {
  // The copy is deep because the cells hold nested objects that the caller's design still uses.
  // Items after the fifteenth are dropped, as the indexes from 15 on belong to the spare cells.
  const items = deepCopy(design?.items ?? []).slice(0, GRID_CELLS);
  // A stored cell is laid over an empty one, so a missing part, such as `numeric`, is filled in.
  // This goes one level deep only: a stored `style` replaces the empty cell's style as a whole. A
  // design with 9 items gives those 9 and 6 empty cells.
  const grid = Array.from({ length: GRID_CELLS }, (_, i) => ({ ...emptyDesignCell(), ...items[i] }));
  // The result has 18 cells in every case: 0 to 14 are the grid, 15 to 17 are spare. Other code
  // relies on these positions.
  return [...grid, ...Array.from({ length: SPARE_CELLS }, (_, i) => spare[i] ?? emptyDesignCell())];
};

/**
 * Both ends are included: from 1 to 5 with ' Birim' gives five choices, [1, '1 Birim'] to [5, '5
 * Birim']. The value stays a number; only the title carries the unit.
 */
const numberChoices = (from: number, to: number, unit = ''): Choice[] =>
  Array.from({ length: to - from + 1 }, (_, i) => [from + i, `${from + i}${unit}`]);

/**
 * Each key names the property of a cell's `style` that the choice is written to, and the first
 * part of a choice is the value that is stored there.
 */
const STYLES: [key: keyof RowDesignCell['style'], title: string, choices: Choice[]][] = [
  [
    'color',
    'Renk',
    [
      ['black', 'Siyah'],
      ['red', 'Kırmızı'],
      ['#1E8CCC', 'Mavi'],
      ['#FF6D00', 'Turuncu'],
      ['#F9B43A', 'Sarı'],
      ['#6361A7', 'Mor'],
      ['#00994C', 'Yeşil'],
    ],
  ],
  ['fontSize', 'Boyut', numberChoices(6, 18)],
  [
    'fontStyle',
    'Stil',
    [
      ['normal', 'Normal'],
      ['italic', 'İtalik'],
    ],
  ],
  [
    'fontWeight',
    'Kalınlık',
    [
      ['normal', 'Normal'],
      ['bold', 'Kalın'],
    ],
  ],
  [
    'textAlign',
    'Hizalama',
    [
      ['center', 'Merkez'],
      ['left', 'Sol'],
      ['right', 'Sağ'],
    ],
  ],
  ['flex', 'Genişlik', numberChoices(1, 5, ' Birim')],
];
/**
 * The first part is stored in the cell and is what `cellText` compares, so it has to stay as it
 * is; the second is the title.
 */
const NUMBER_KINDS: [NumberKind, string][] = [
  ['para', 'Para'],
  ['yerelpara', 'Yerel Para'],
  ['dövizkuru', 'Döviz Kuru'],
  ['miktar', 'Miktar'],
  ['sayi', 'Sayı'],
  ['gün', 'Gün'],
];

/**
 * The screen on which the user designs a list's rows. It stores the design on the server and hands it to the screen
 * that has opened it.
 */
export function NuvListDesigner(p: Props) {
  const { componentId, fieldTypeDict: types = {}, prototypeData: sample } = p;
  // Sizes can arrive as text, but are multiplied and compared here, so they are turned into
  // numbers first. Without a design the grid starts with 3 rows of 3.
  const [rows, setRows] = useState(Number(p.currentDesign?.rowSize ?? 3));
  const [columns, setColumns] = useState(Number(p.currentDesign?.columnSize ?? 3));
  const [cells, setCells] = useState(() => createCells(p.currentDesign));
  // An index into `cells`; it may also point to a spare cell, which can be edited like the others.
  const [chosen, setChosen] = useState(0);
  // The index of the cell that is being moved, or undefined. 0 is a valid index, so this must be
  // compared with undefined and not merely tested for truth.
  const [moving, setMoving] = useState<number>();
  const [saving, setSaving] = useState(false);
  // The answer is always true, because the screen doesn't track whether anything was changed.
  useUnsavedCheck(() => true);

  // Takes new cells by index and leaves the others as they are. One call can change several cells,
  // which a move needs for its old and new place.
  const replaceCells = (changes: Record<number, RowDesignCell>) =>
    setCells(all => all.map((item, at) => changes[at] ?? item));
  // Cells fill the lines without gaps, so a cell's place depends on the number of columns: index 3
  // begins the second line with 3 columns, but is second in that line with 2. With 2 rows of 3,
  // the indexes 6 to 14 are stored as empty. They stay in `cells`, though, and return if the user
  // picks more rows again. Spare cells are never part of the design.
  const design: RowDesign = {
    rowSize: rows,
    columnSize: columns,
    items: cells.slice(0, GRID_CELLS).map((item, at) => (at < rows * columns ? item : emptyDesignCell())),
  };

  /** Chooses a cell to be changed. If another one is being moved, puts that one here. */
  function pressCell(at: number) {
    // Done during a move as well, so that the editor then shows the cell at its new place.
    setChosen(at);
    // From here on a move is under way. The moved cell replaces what was at the target; the two
    // aren't swapped.
    if (moving === undefined) return;
    // The old place is emptied last, so that a cell moved onto itself ends up empty.
    replaceCells({ [at]: cells[moving]!, [moving]: emptyDesignCell() });
    setMoving(undefined);
  }

  /** Asks the user, stores the design on the server and closes the screen. Stays open if that fails. */
  async function confirmAndSave() {
    const text = 'Tasarımı Kaydetmek İstiyor Musunuz?';
    // The answer is the text of the pressed button, so the comparison has to match the entry in
    // `choices`.
    if ((await askUser({ type: 'Info', title: 'Tasarım', text, choices: ['Tamam', 'Vazgeç'] })) !== 'Tamam')
      return;
    setSaving(true);
    const saved = await showWhileSending(saveListDesign(p.screenName, design));
    setSaving(false);
    // `design` is the object that was just sent, not one read again from the state, so the opening
    // screen gets exactly what was stored.
    if (saved) navigation.closeWithAnswer(componentId, design);
  }

  /** Asks the user, and begins again with the list's default design. Nothing is stored yet. */
  async function confirmDefaultDesign() {
    const text = 'NUV Default Tasarımına Geçmek İstiyor Musunuz?';
    const answer = await askUser({
      type: 'Info',
      title: 'Tasarım Değişikliği',
      text,
      choices: ['Tamam', 'Vazgeç'],
    });
    if (answer !== 'Tamam') return;
    // The sizes have to change along with the cells, since the columns decide which line a cell
    // falls into.
    setRows(Number(p.defaultDesign?.rowSize ?? 3));
    setColumns(Number(p.defaultDesign?.columnSize ?? 3));
    // Passes on the spare cells, so what the user has put aside outlasts the change and can be
    // placed in the new grid.
    setCells(createCells(p.defaultDesign, cells.slice(GRID_CELLS)));
  }

  /** Draws one cell of the grid, or one that was put aside. */
  const renderCell = (at: number) => {
    const item = cells[at]!;
    // `cellText` puts a space before each part, hence the trim. Without a sample row the fields
    // have no values, but fixed texts can still appear.
    const text = isCellEmpty(item) ? '' : cellText(item, sample ?? {}, types, { isFormLine: p.line }).trim();
    const name = `${translate._('Hücre')} ${at < GRID_CELLS ? at + 1 : translate._('Boş Alan')}`;
    // A long press picks the cell up, and another one on the same cell drops the move. Widths are
    // shares of the line: cells with `flex` 1 and 2 take a third and two thirds. The share is cut
    // to a whole number and is at least 1, so 2.7 counts as 2 and 0 as 1.
    return (
      <Pressable
        key={at}
        role="radio"
        accessibilityLabel={text ? `${name}: ${text}` : name}
        aria-checked={at === chosen}
        onPress={() => pressCell(at)}
        onLongPress={() => setMoving(moving === at ? undefined : at)}
        style={[
          styles.box,
          { flexGrow: Math.max(1, Math.trunc(item.style.flex ?? 1)) },
          at === chosen && styles.chosen,
          at === moving && styles.moving,
        ]}
      >
        <Text numberOfLines={1} style={[textStyle(item.style), styles.boxText]}>
          {text}
        </Text>
        {at === moving ? (
          <Pressable
            role="button"
            accessibilityLabel={translate._('Sil')}
            onPress={() => {
              // Empties the cell that was picked up; ending the move afterwards makes the next tap
              // merely choose a cell again.
              replaceCells({ [at]: emptyDesignCell() });
              setMoving(undefined);
            }}
            style={styles.trash}
          >
            <Icon name="trash" size={22} color={colors.TEXTERROR} />
          </Pressable>
        ) : null}
      </Pressable>
    );
  };
  // Gives the indexes of one line: with 3 columns, row 1 starts at 3 and yields 3, 4 and 5. The
  // spare line is 15, 16 and 17.
  const numbersFrom = (from: number, count: number) => Array.from({ length: count }, (_, i) => from + i);

  // The editor's key is the chosen index, so choosing another cell builds a new editor and no
  // input keeps state from the previous cell.
  return (
    <View style={styles.page}>
      <NuvNavbar title="Liste Tasarımı" onBack={() => navigation.pop(componentId)} />
      <ScrollView contentContainerStyle={styles.body} keyboardShouldPersistTaps="handled">
        <View style={styles.preview}>
          <DesignedRow design={design} row={sample ?? {}} types={types} isFormLine={p.line} />
        </View>
        <View style={styles.sizes}>
          <StyledCombo
            title="Satır"
            choices={numberChoices(1, 5)}
            value={rows}
            onChange={value => setRows(Number(value))}
          />
          <StyledCombo
            title="Sütun"
            choices={numberChoices(1, 3)}
            value={columns}
            onChange={value => setColumns(Number(value))}
          />
          <NuvButton
            icon="undo-variant"
            label={translate._('Geri Al')}
            onPress={() => setCells(createCells(p.currentDesign, cells.slice(GRID_CELLS)))}
            style={styles.undo}
          />
        </View>
        {numbersFrom(0, rows).map(row => (
          <View key={row} style={styles.line}>
            {numbersFrom(row * columns, columns).map(renderCell)}
          </View>
        ))}
        <Text style={styles.hint}>
          {translate._('Taşımak için bir hücreye uzun basın, sonra yeni yerine dokunun.')}
        </Text>
        <View style={styles.line}>{numbersFrom(GRID_CELLS, SPARE_CELLS).map(renderCell)}</View>
        <CellEditor
          key={chosen}
          item={cells[chosen]!}
          labels={p.labels}
          types={types}
          onChange={item => replaceCells({ [chosen]: item })}
        />
      </ScrollView>
      <View style={styles.bottom}>
        <NuvButton
          text={translate._('Varsayılan Tasarım')}
          onPress={() => void confirmDefaultDesign()}
          style={styles.button}
        />
        <NuvButton
          text={translate._('Kaydet')}
          testID="Kaydet"
          color={colors.ACTIONPOSITIVE}
          disabled={saving}
          onPress={() => void confirmAndSave()}
          style={styles.button}
        />
      </View>
    </View>
  );
}

interface PickerProps {
  title: string;
  choices: Choice[];
  value: unknown;
  onChange: (value: any) => void;
}

const StyledCombo = ({ title, choices, ...p }: PickerProps) => (
  <NuvCombo {...p} label={title} options={choices} style={styles.picker} />
);

/** Draws the choices for one cell: its values, their kinds of numbers and its style. */
function CellEditor({
  item,
  labels,
  types,
  onChange,
}: {
  /**
   * Must not be changed in place, since it is the object in the screen's state. Each change copies
   * the cell and the part concerned.
   */
  item: RowDesignCell;
  labels: Record<string, string>[];
  types: FieldTypeMap;
  onChange: (item: RowDesignCell) => void;
}) {
  // An entry of `labels` may name several fields; each becomes a choice of its own. [{ kod: 'Kod'
  // }, { ad: 'Ad' }] adds ['kod', 'Kod'] and ['ad', 'Ad'] after the two fixed choices.
  const offered: Choice[] = [
    [NO_FIELD, 'Yok'],
    [FIXED_TEXT, 'Yazı Ekle'],
    ...labels.flatMap(label => Object.entries(label)),
  ];
  // The slot names are also the endings of the cell's properties: 'Two' leads to `labelTwo`,
  // `fieldTwo` and `numericPickerTwo`.
  const ORDINALS: Record<Slot, string> = { One: '1. Değer', Two: '2. Değer', Three: '3. Değer' };
  return (
    <View>
      {SLOTS.map(slot => {
        // Decides what stands beside the first choice: a text input for a fixed text, a number
        // kind for a numeric field, otherwise nothing.
        const source = item.field[`label${slot}`];
        // A cell may come without `numeric`. Picking a kind therefore starts from the empty cell's
        // kinds, lays the cell's own over them and sets the picked slot last, so all three are
        // present afterwards.
        return (
          <View key={slot} style={styles.sizes}>
            <StyledCombo
              title={ORDINALS[slot]}
              choices={offered}
              value={source}
              onChange={value => onChange({ ...item, field: { ...item.field, [`label${slot}`]: value } })}
            />
            {source === FIXED_TEXT ? (
              <NuvTextInput
                label="Yazı"
                upper={false}
                maxLength={slot === 'One' ? 20 : 10}
                value={item.field[`field${slot}`]}
                onChange={text =>
                  onChange({ ...item, field: { ...item.field, [`field${slot}`]: text ?? '' } })
                }
                style={styles.picker}
              />
            ) : null}
            {types[source] === 'numeric' ? (
              <StyledCombo
                title="Sayı Türü"
                choices={NUMBER_KINDS}
                value={item.numeric?.[`numericPicker${slot}`] ?? 'para'}
                onChange={value =>
                  onChange({
                    ...item,
                    numeric: {
                      ...emptyDesignCell().numeric!,
                      ...item.numeric,
                      [`numericPicker${slot}`]: value,
                    },
                  })
                }
              />
            ) : null}
          </View>
        );
      })}
      <View style={styles.wrap}>
        {STYLES.map(([key, title, choices]) => (
          <View key={key} style={styles.third}>
            <StyledCombo
              title={title}
              choices={choices}
              value={item.style[key]}
              onChange={value => onChange({ ...item, style: { ...item.style, [key]: value } })}
            />
          </View>
        ))}
      </View>
    </View>
  );
}

/**
 * `box` has a basis of 0 so that `flexGrow` alone divides a line. `boxText` comes after the cell's
 * own text style and overrides its growth and basis. The negative margin of `wrap` offsets the
 * padding of `third`, which lines the style choices up with the rows above.
 */
const styles = StyleSheet.create({
  page: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT },
  body: { padding: 12, gap: 4 },
  preview: { backgroundColor: '#E0E2E9', marginBottom: 12 },
  sizes: { flexDirection: 'row', gap: 8, alignItems: 'flex-end' },
  picker: { flex: 1 },
  undo: { marginBottom: 12 },
  line: { flexDirection: 'row' },
  box: {
    flexBasis: 0,
    minHeight: 44,
    justifyContent: 'center',
    borderWidth: 1,
    borderColor: colors.TEXTINPUTBORDER,
    backgroundColor: colors.PAGEBACKGROUNDLIGHT,
  },
  boxText: { flexGrow: 0, flexBasis: 'auto', paddingHorizontal: 6 },
  chosen: { borderColor: colors.TEXTERROR, borderWidth: 2 },
  moving: { backgroundColor: '#BCC1C7' },
  trash: {
    position: 'absolute',
    right: 0,
    width: 44,
    height: 44,
    alignItems: 'center',
    justifyContent: 'center',
  },
  hint: { fontSize: fonts.FONTSIZESMALLTEXT, color: colors.LISTGRAYDARK, paddingVertical: 8 },
  wrap: { flexDirection: 'row', flexWrap: 'wrap', marginHorizontal: -4 },
  third: { width: '33.33%', paddingHorizontal: 4 },
  bottom: { flexDirection: 'row', gap: 8, padding: 8, borderTopWidth: 1, borderColor: colors.BORDERCOLOR },
  button: { flex: 1 },
});
