/**
 * Computes the layout of views with Yoga, the engine that phones use. Sizes of texts are estimates: a letter is half as
 * wide as high.
 */
import Yoga, {
  Align,
  Direction,
  Display,
  Edge,
  Errata,
  FlexDirection,
  Gutter,
  Justify,
  MeasureMode,
  Overflow,
  PositionType,
  Wrap,
  type Node as YogaNode,
} from 'yoga-layout';

export type { YogaNode };

type Props = Record<string, any>;

const config = Yoga.Config.create();
// With all errata set, Yoga lays out as its older releases did, even where that departs from CSS.
// Every node made here shares this config.
config.setErrata(Errata.All);
/**
 * Holds the default style and must stay untouched: `setStyle` copies it to wipe a node.
 */
const plain = Yoga.Node.create(config);
export const createNode = (): YogaNode => Yoga.Node.create(config);

/** Returns a function that finds an enum's value by its CSS name: 'space-between' gives SpaceBetween. */
const enumValue = (names: object) => (name: string) =>
  (names as Props)[name.replace(/(^|-)(\w)/g, (_, __, letter: string) => letter.toUpperCase())];

/**
 * A property counts as layout only if it has an entry here, since `setStyle` and `hasSameStyle` go
 * through these keys. Others, such as colors, are ignored.
 */
const setters: Record<string, (node: YogaNode, value: any) => void> = {
  flexDirection: (node, value) => node.setFlexDirection(enumValue(FlexDirection)(value)),
  // 'nowrap' has no hyphen, so `enumValue` would look for Nowrap, but the enum calls it NoWrap.
  flexWrap: (node, value) => node.setFlexWrap(value === 'nowrap' ? Wrap.NoWrap : enumValue(Wrap)(value)),
  alignItems: (node, value) => node.setAlignItems(enumValue(Align)(value)),
  alignSelf: (node, value) => node.setAlignSelf(enumValue(Align)(value)),
  alignContent: (node, value) => node.setAlignContent(enumValue(Align)(value)),
  justifyContent: (node, value) => node.setJustifyContent(enumValue(Justify)(value)),
  position: (node, value) => node.setPositionType(enumValue(PositionType)(value)),
  display: (node, value) => node.setDisplay(enumValue(Display)(value)),
  overflow: (node, value) => node.setOverflow(enumValue(Overflow)(value)),
  gap: (node, value) => node.setGap(Gutter.All, value),
  rowGap: (node, value) => node.setGap(Gutter.Row, value),
  columnGap: (node, value) => node.setGap(Gutter.Column, value),
  aspectRatio: (node, value) => node.setAspectRatio(Number(value)),
};
for (const name of 'flex flexGrow flexShrink flexBasis width height minWidth minHeight maxWidth maxHeight'.split(
  ' ',
))
  setters[name] = (node, value) => (node as Props)[`set${name[0]!.toUpperCase()}${name.slice(1)}`](value);
for (const side of [
  'Left',
  'Top',
  'Right',
  'Bottom',
  'Start',
  'End',
  'Horizontal',
  'Vertical',
  'All',
] as const) {
  const edge = Edge[side];
  const end = side === 'All' ? '' : side;
  setters[`margin${end}`] = (node, value) => node.setMargin(edge, value);
  setters[`padding${end}`] = (node, value) => node.setPadding(edge, value);
  setters[`border${end}Width`] = (node, value) => node.setBorder(edge, value);
  setters[side === 'All' ? 'inset' : side.toLowerCase()] = (node, value) => node.setPosition(edge, value);
}
/**
 * Taken after both loops, or the sizes and edges they add would be left out.
 */
const names = Object.keys(setters);

export const hasSameStyle = (one: Props, other: Props): boolean =>
  names.every(name => one[name] === other[name]);

/**
 * Starts from the defaults, because a property that is gone from `props` has no setter call to
 * undo it: without the copy, a width of 100 would outlive its removal.
 */
export function setStyle(node: YogaNode, props: Props): void {
  node.copyStyle(plain);
  for (const name of names) {
    const value = props[name];
    // Some views have other properties with a style's name, which are no texts or numbers.
    if (typeof value === 'number' || typeof value === 'string') setters[name]!(node, value);
  }
}

/** Gives a node the size of a text. */
export function setText(
  node: YogaNode,
  text: string,
  { fontSize = 14, lineHeight, numberOfLines }: Props,
): void {
  const high = lineHeight ?? fontSize * 1.2;
  const letter = fontSize * 0.5;
  node.setMeasureFunc((width, mode) => {
    const lines = text.split('\n').map(line => line.length * letter);
    const widest = Math.max(...lines);
    const room = mode === MeasureMode.Undefined ? widest : width;
    // With a font size of 14 a letter is 7 wide, so 11 letters need 77 and take 2 lines in a room
    // of 50, by default 33.6 high. An empty line still counts as 1, and a room narrower than a
    // letter puts one letter on each line.
    const needed = lines.reduce(
      (sum, line) => sum + Math.max(1, Math.ceil(line / Math.max(room, letter))),
      0,
    );
    return {
      width: mode === MeasureMode.Exactly ? width : Math.min(widest, room),
      height: Math.min(needed, numberOfLines || needed) * high,
    };
  });
  // Yoga can't tell that the new function gives another size and would keep the old result. It
  // allows this call only on a node with a measure function, so it comes last.
  node.markDirty();
}

/** Gives a node a fixed size, for controls that the system draws. */
export function setSize(node: YogaNode, width: number, height: number): void {
  node.setMeasureFunc(() => ({ width, height }));
}

export const calculateLayout = (node: YogaNode, width: number, height: number): void =>
  node.calculateLayout(width, height, Direction.LTR);
