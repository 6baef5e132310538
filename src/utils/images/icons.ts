/**
 * The app's own pictures, on a field of 24 by 24. A text is one outline, drawn in the icon's colour;
 * a list is drawn layer by layer, for filled shapes and fixed colours.
 */
export interface Layer {
  /**
   * SVG path data in the coordinates of the 24 by 24 field. One text may hold several separate
   * lines, each begun by its own M.
   */
  d: string;
  /** Filled instead of outlined. */
  solid?: boolean;
  /** A colour of its own instead of the icon's. */
  color?: string;
  /**
   * Stroke width instead of the usual one. The ellipsis icons use 3.5 for dots that are heavier
   * than a normal line.
   */
  width?: number;
}
/**
 * A text is enough while the whole picture is one stroke in the icon's colour. As soon as a part
 * needs a fill, a colour or a width of its own, the picture has to be a list.
 */
export type Picture = string | Layer[];

/**
 * Two half arcs of radius 9 around (12, 12), so it spans 3 to 21 both ways. SVG can't draw a full
 * circle as one arc, because its start and end would coincide. Whatever is appended to this or
 * another shared outline must begin with a capital M: a small m would count from the point where
 * the outline ended.
 */
const circle = 'M12 3a9 9 0 1 0 0 18a9 9 0 0 0 0-18z';
/**
 * The page spans 6 to 18 across and 3 to 21 down. The second part draws the fold where the corner
 * is cut, from (14, 3) to (18, 7). The text lines and the clip of the document icons are placed
 * inside these bounds.
 */
const paper = 'M6 3h8l4 4v14H6zM14 3v4h4';
/**
 * Used alone as the empty checkbox and with a tick as the checked one. The filled checkbox draws
 * it twice, solid and outlined: the fill alone ends at the path, while the outline also covers
 * half a stroke outside it, so both states have the same outer size.
 */
const box = 'M4 4h16v16H4z';
/**
 * The head is a circle of radius 4 around (12, 8). The shoulders are an open curve from (4, 21)
 * over (12, 15) to (20, 21), without a line below.
 */
const person = 'M12 4a4 4 0 1 0 0 8a4 4 0 0 0 0-8zM4 21c.6-4 3.8-6 8-6s7.4 2 8 6';
/**
 * Numbers are packed as SVG allows: "6.3.8-4.6" reads as 6.3, 0.8 and -4.6. From (14.7, 8.8) the
 * step 6.3 0.8 thus leads to the right tip at (21, 9.6). The filled star adds the outline to the
 * fill, so it is as large as the open one.
 */
const star = 'M12 3l2.7 5.8 6.3.8-4.6 4.4 1.2 6.3L12 17.2 6.4 20.3l1.2-6.3L3 9.6l6.3-.8z';
/**
 * Shared by the plain and the crossed-out cloud. The sync and download clouds have open outlines
 * of their own that leave room for the arrows, so a change here doesn't reach them.
 */
const cloud = 'M7 19a4.5 4.5 0 0 1-.6-9A6 6 0 0 1 18 9.5A4.8 4.8 0 0 1 17.5 19z';
/**
 * The two rings run from y = 3 to 7 and so cross the top edge at 6. The line at y = 10 sets off
 * the header.
 */
const calendar = 'M4 6h16v14H4zM4 10h16M8 3v4M16 3v4';
/**
 * The tip is at (12, 21) and the round head has the radius 6.5 around (12, 9.8). The hole that
 * map-marker appends has the same centre: 7.5 + 2.3 = 9.8. Moving the head means moving the hole
 * too.
 */
const pin = 'M12 21c-4-4.5-6.5-8-6.5-11.2a6.5 6.5 0 0 1 13 0C18.5 13 16 16.5 12 21z';
/**
 * The pupil is centred at (12, 12) with radius 2.8. The crossed-out eye appends a line from corner
 * to corner, the same one as for the crossed-out marker.
 */
const eye =
  'M2.5 12C4.8 8 8 6 12 6s7.2 2 9.5 6c-2.3 4-5.5 6-9.5 6s-7.2-2-9.5-6zM12 9.2a2.8 2.8 0 1 0 0 5.6a2.8 2.8 0 0 0 0-5.6z';
const bin = 'M4 7h16M9 7V4h6v3M6 7l1 14h10l1-14M10 11v6M14 11v6';
/**
 * The glass is centred at (10.5, 10.5), since it starts at y = 4 with radius 6.5. The plus and
 * minus of the zoom icons run from 7.8 to 13.2 around that same point, so they have to move along
 * with it.
 */
const lens = 'M10.5 4a6.5 6.5 0 1 0 0 13a6.5 6.5 0 0 0 0-13zM15.5 15.5L21 21';
const funnel = 'M3 5h18l-7 8v7l-4-2.5V13z';
/**
 * The last part is a line only 0.01 long: it makes the hole of the tag a dot whose size comes from
 * the stroke width. The dots of other icons are made in the same way.
 */
const tag = 'M3 3h8.5L21 12.5 12.5 21 3 11.5zM7.5 7.5h.01';
/**
 * First the outer hexagon, then the three inner edges, which meet at (12, 12) and make it look
 * solid.
 */
const cube = 'M12 3l8 4.5v9L12 21l-8-4.5v-9zM4 7.5l8 4.5 8-4.5M12 12v9';
const phone =
  'M5 3h4l2 5-2.5 2a13 13 0 0 0 5.5 5.5l2-2.5 5 2v4c0 1-.8 2-2 2C10.5 21 3 13.5 3 5c0-1.2 1-2 2-2z';
/**
 * The lens is a circle of radius 3.5 around (12, 13). The camera with a plus has its own outline,
 * open at the lower right.
 */
const camera = 'M3 7h4l2-3h6l2 3h4v13H3zM12 9.5a3.5 3.5 0 1 0 0 7a3.5 3.5 0 0 0 0-7z';
const receipt =
  'M5 3l2.3 1.8L9.7 3 12 4.8 14.3 3l2.4 1.8L19 3v18l-2.3-1.8L14.3 21 12 19.2 9.7 21l-2.4-1.8L5 21zM9 9h6M9 13h6';
/**
 * The first flag of the arc, 1, takes the long way round from (20, 12) to (17.5, 5.8); with 0 only
 * the short piece between them would remain. The arrowhead has its corner at (20, 7.5). The
 * picture rotate-left is this one mirrored.
 */
const turn = 'M20 12a8 8 0 1 1-2.5-5.8M20 3v4.5h-4.5';
const barcode = 'M3 8V4h4M17 4h4v4M21 16v4h-4M7 20H3v-4M7.5 8v8M10.5 8v8M13.5 8v8M16.5 8v8';
const building = 'M5 21V3h10v18M15 9h4v12M3 21h18M8.5 7h3M8.5 11h3M8.5 15h3';
const chat =
  'M12 4c-5 0-9 3.2-9 7.5 0 2.3 1.2 4.3 3 5.7L5 21l4.5-2c.8.2 1.6.2 2.5.2 5 0 9-3.3 9-7.7S17 4 12 4z';
/**
 * Three dots 4.2 apart around x = 12, at the height of the middle of the speech bubble to which
 * they are appended.
 */
const dots = 'M7.8 11.5h.01M12 11.5h.01M16.2 11.5h.01';

const brand = {
  blue: '#2F8FE0',
  purple: '#8A63D2',
  red: '#E2574C',
  orange: '#F08A24',
  yellow: '#F5C02C',
};
/** The letters N, U and V in one line of five strokes, on a tile that stands out on light and dark alike. */
const logo: Layer[] = [
  {
    d: 'M6 1h12a5 5 0 0 1 5 5v12a5 5 0 0 1-5 5H6a5 5 0 0 1-5-5V6a5 5 0 0 1 5-5z',
    solid: true,
    color: '#17304F',
  },
  { d: 'M4 16.5V7.5', color: brand.blue },
  { d: 'M4 7.5L9 16.5V7.5', color: brand.purple },
  { d: 'M9 7.5V13.8a2.5 2.5 0 0 0 5 0', color: brand.red },
  { d: 'M14 13.8V7.5L17 16.5', color: brand.orange },
  { d: 'M17 16.5L20 7.5', color: brand.yellow },
];

const pictures = {
  // signs
  add: 'M12 5v14M5 12h14',
  'add-circle': `${circle}M12 8v8M8 12h8`,
  remove: 'M5 12h14',
  'remove-circle': `${circle}M8 12h8`,
  close: 'M6 6l12 12M18 6L6 18',
  checkmark: 'M4.5 12.5l5 5L19.5 7',
  'checkmark-circle': `${circle}M8 12.5l2.8 2.8L16 9.5`,
  checkbox: `${box}M8 12.3l2.8 2.8L16 9`,
  'checkbox-fill': [{ d: box, solid: true }, { d: box }, { d: 'M7.5 12.3l3 3L16.5 9', color: '#FFFFFF' }],
  square: box,
  radio: circle,
  'radio-on': [{ d: circle }, { d: 'M12 7.5a4.5 4.5 0 1 0 0 9a4.5 4.5 0 0 0 0-9z', solid: true }],
  'ellipsis-horizontal': [{ d: 'M5 12h.01M12 12h.01M19 12h.01', width: 3.5 }],
  'ellipsis-vertical': [{ d: 'M12 5v.01M12 12v.01M12 19v.01', width: 3.5 }],
  info: `${circle}M12 11v6M12 7.5v.01`,
  warning: 'M12 4l9.5 16.5h-19zM12 10v5M12 17.8v.01',
  error: `${circle}M12 7v6M12 16.5v.01`,
  star: [{ d: star, solid: true }, { d: star }],
  'star-outlined': star,
  heart: 'M12 20.5C5 15.5 3 12.3 3 9a4.5 4.5 0 0 1 9-1.3A4.5 4.5 0 0 1 21 9c0 3.3-2 6.5-9 11.5z',

  // ways
  'arrow-back': 'M20 12H4M11 5l-7 7 7 7',
  'arrow-forward': 'M4 12h16M13 5l7 7-7 7',
  'arrow-up': 'M12 20V4M5 11l7-7 7 7',
  'arrow-down': 'M12 4v16M5 13l7 7 7-7',
  'chevron-back': 'M15 5l-7 7 7 7',
  'chevron-forward': 'M9 5l7 7-7 7',
  'chevron-up': 'M5 15l7-7 7 7',
  'chevron-down': 'M5 9l7 7 7-7',
  swap: 'M7 20V5M3 9l4-4 4 4M17 4v15M13 15l4 4 4-4',
  shuffle: 'M3 7h4l10 10h4M18 14l3 3-3 3M3 17h4l3-3M14 10l3-3h4M18 4l3 3-3 3',
  'hand-right':
    'M8 12V5.5a1.5 1.5 0 0 1 3 0V11M11 11V4a1.5 1.5 0 0 1 3 0v7M14 11V5.5a1.5 1.5 0 0 1 3 0V15a6 6 0 0 1-6 6c-3 0-4.5-1.5-6-4l-2-3.5c1.5-1.5 3-.5 5 2',
  order: 'M7 4v16M3.5 16.5L7 20l3.5-3.5M13 6h8M13 12h6M13 18h4',
  enter: 'M10 4h10v16H10M3 12h11M10 8l4 4-4 4',
  exit: 'M14 4H4v16h10M9 12h12M17 8l4 4-4 4',
  open: 'M10 4H4v16h16v-6M14 4h6v6M20 4l-9 9',
  refresh: turn,
  sync: 'M20 11a8 8 0 0 0-14.5-3.7L4 9M4 4v5h5M4 13a8 8 0 0 0 14.5 3.7L20 15M20 20v-5h-5',
  'rotate-left': 'M4 12a8 8 0 1 0 2.5-5.8M4 3v4.5h4.5',
  undo: 'M8 4L4 8l4 4M4 8h10a5.5 5.5 0 0 1 0 11H8',
  'undo-variant': 'M8 4L4 8l4 4M4 8h10a5.5 5.5 0 0 1 0 11H8',
  loading:
    'M12 3v4M12 17v4M3 12h4M17 12h4M5.6 5.6l2.9 2.9M15.5 15.5l2.9 2.9M18.4 5.6l-2.9 2.9M8.5 15.5l-2.9 2.9',

  // things one does
  create: 'M4 20l1-5L16.5 3.5l4 4L9 19zM14 6l4 4',
  trash: bin,
  save: 'M4 4h13l3 3v13H4zM8 4v5h7V4M8 20v-6h8v6',
  search: lens,
  'zoom-in': `${lens}M10.5 7.8v5.4M7.8 10.5h5.4`,
  'zoom-out': `${lens}M7.8 10.5h5.4`,
  filter: funnel,
  'filter-remove': 'M3 5h15l-6 7v7l-3.5-2v-5zM16 15l5 5M21 15l-5 5',
  options:
    'M3 7h9M18 7h3M15 4.5a2.5 2.5 0 1 0 0 5a2.5 2.5 0 0 0 0-5zM3 17h3M12 17h9M9 14.5a2.5 2.5 0 1 0 0 5a2.5 2.5 0 0 0 0-5z',
  settings:
    'M12 8.5a3.5 3.5 0 1 0 0 7a3.5 3.5 0 0 0 0-7zM12 2.5v3M12 18.5v3M2.5 12h3M18.5 12h3M5.3 5.3l2.1 2.1M16.6 16.6l2.1 2.1M18.7 5.3l-2.1 2.1M7.4 16.6l-2.1 2.1',
  print: 'M7 9V3h10v6M7 17H3V9h18v8h-4M7 14h10v7H7z',
  download: 'M12 3v12M7 10l5 5 5-5M4 20h16',
  share: 'M12 15V3M7.5 7.5L12 3l4.5 4.5M6 11H4v10h16V11h-2',
  attach: 'M20 11l-8.5 8.5a5 5 0 0 1-7-7L13 4a3.4 3.4 0 0 1 4.8 4.8L9.5 17a1.6 1.6 0 0 1-2.4-2.3L14.5 7.5',
  copy: 'M8 8h12v13H8zM16 8V3H4v13h4',
  lock: 'M5 11h14v10H5zM8 11V7.5a4 4 0 0 1 8 0V11M12 15v2',
  key: 'M8 11a4.5 4.5 0 1 0 0 9a4.5 4.5 0 0 0 0-9zM11 12.5L20 3.5M16 7.5l3 3',
  eye,
  'eye-slash': `${eye}M4 20L20 4`,

  // people and talk
  person,
  'person-add':
    'M10 4a4 4 0 1 0 0 8a4 4 0 0 0 0-8zM2.5 21c.6-4 3.5-6 7.5-6 1.5 0 2.8.3 4 .8M19 14v7M15.5 17.5h7',
  people:
    'M9 5a3.5 3.5 0 1 0 0 7a3.5 3.5 0 0 0 0-7zM2.5 20c.5-3.7 3-5.5 6.5-5.5s6 1.8 6.5 5.5M15.5 5.3a3.5 3.5 0 0 1 0 6.4M17.5 14.8c2.2.6 3.6 2.3 4 5.2',
  'human-male': 'M12 2.5a2 2 0 1 0 0 4a2 2 0 0 0 0-4zM8 15V9h8v6M10 9v12.5M14 9v12.5',
  walk: 'M13 2.5a1.8 1.8 0 1 0 0 3.6a1.8 1.8 0 0 0 0-3.6zM7 12l2-3.5 3.5-.5 1.5 3.5 3.5 1.5M12 9l-1 5.5 3.5 2.5.5 4.5M10.5 16L7 21.5',
  chat: `${chat}${dots}`,
  mail: 'M3 5h18v14H3zM3 6l9 7 9-7',
  phone,
  notifications: 'M6 17V10.5a6 6 0 0 1 12 0V17l2 1.5H4zM10 21h4',
  translate: 'M3 6h10M8 3v3M11 6c-1 4-3.5 7-7.5 8.5M5.5 9c1 2.2 3 4 5.5 5M12 21l4.5-11L21 21M13.7 17.5h5.6',

  // papers
  document: paper,
  'document-text': `${paper}M9 12h6M9 16h6`,
  'document-attach': `${paper}M9.5 12.5v3a2.5 2.5 0 0 0 5 0V11.5`,
  documents: 'M8 7h7l4 4v10H8zM15 7v4h4M15 4V3H4v14h1',
  newspaper: 'M4 4h13v16H6a2 2 0 0 1-2-2zM17 9h4v9a2 2 0 0 1-4 0M7.5 8h6M7.5 12h6M7.5 16h6',
  reader: 'M5 3h14v18H5zM9 8h6M9 12h6M9 16h3',
  receipt,
  note: 'M4 4h16v11l-5 5H4zM15 20v-5h5',
  folder: 'M3 5h6l2 3h10v12H3z',
  clipboard: 'M6 5H5v16h14V5h-1M8.5 3h7v4h-7zM9 12h6M9 16h4',
  list: 'M8.5 6H21M8.5 12H21M8.5 18H21M4 6h.01M4 12h.01M4 18h.01',
  book: 'M4 5c3-1.2 6-1 8 1 2-2 5-2.2 8-1v14c-3-1.2-6-1-8 1-2-2-5-2.2-8-1zM12 6v14',
  chart: 'M4 4v16h16M8.5 16v-4M12.5 16V8M16.5 16v-6',

  // places
  home: 'M3 12l9-8 9 8M6 10v10h12V10M10 20v-6h4v6',
  business: building,
  store:
    'M4 10v10h16V10M3 8l2-4h14l2 4c0 1.5-1.2 2.5-2.5 2.5S15.5 9.5 15.2 8.5C15 9.7 13.7 10.5 12 10.5S9 9.7 8.8 8.5C8.5 9.5 7 10.5 5.5 10.5S3 9.5 3 8zM10 20v-5h4v5',
  warehouse: 'M3 21V9l9-5 9 5v12M7 21v-9h10v9M7 16.5h10',
  map: 'M3 6l6-3 6 3 6-3v15l-6 3-6-3-6 3zM9 3v15M15 6v15',
  'map-marker': `${pin}M12 7.5a2.3 2.3 0 1 0 0 4.6a2.3 2.3 0 0 0 0-4.6z`,
  'map-marker-off': `${pin}M4 20L20 4`,
  locate: 'M12 6a6 6 0 1 0 0 12a6 6 0 0 0 0-12zM12 2.5V6M12 18v3.5M2.5 12H6M18 12h3.5',
  truck:
    'M2.5 5.5H14V17H2.5zM14 9h4l3.5 4v4H14M6.5 15.5a2 2 0 1 0 0 4a2 2 0 0 0 0-4zM17 15.5a2 2 0 1 0 0 4a2 2 0 0 0 0-4z',
  bed: 'M3 5v14M3 16h18v3M3 12h18v4M21 16v-4a3 3 0 0 0-3-3h-7v3M7 7.5a1.7 1.7 0 1 0 0 3.4a1.7 1.7 0 0 0 0-3.4z',
  restaurant: 'M7 3v18M4 3v5a3 3 0 0 0 6 0V3M17 21v-7M17 14c-2 0-3-1.5-3-5.5C14 5.5 15.5 3 17 3z',
  factory: 'M3 21V10l6 4v-4l6 4V4h5v17zM7 17.5h2M12 17.5h2',

  // goods and money
  cube,
  pricetag: tag,
  'barcode-scan': barcode,
  cart: 'M2.5 4H6l2.5 11.5H18L20.5 7H6.7M9.5 18.5a1.2 1.2 0 1 0 0 2.4a1.2 1.2 0 0 0 0-2.4zM17 18.5a1.2 1.2 0 1 0 0 2.4a1.2 1.2 0 0 0 0-2.4z',
  cash: 'M3 6h18v12H3zM12 9a3 3 0 1 0 0 6a3 3 0 0 0 0-6zM6.5 12h.01M17.5 12h.01',
  'cash-multiple': 'M6 9h15v10H6zM13.5 11.8a2.2 2.2 0 1 0 0 4.4a2.2 2.2 0 0 0 0-4.4zM3 15V5.5h14',
  bank: 'M3 9l9-6 9 6zM5.5 9v8M10 9v8M14 9v8M18.5 9v8M3 20.5h18',
  card: 'M3 5h18v14H3zM3 9.5h18M6.5 15h4',
  calculator:
    'M5 3h14v18H5zM8 6.5h8V10H8zM8.5 14h.01M12 14h.01M15.5 14h.01M8.5 17.5h.01M12 17.5h.01M15.5 17.5h.01',
  leaf: 'M5 19C4 10 9 4 20 4c0 11-6 16-15 15zM5 19c3-6 6-8.5 9.5-10',
  hand: 'M8 12V5.5a1.5 1.5 0 0 1 3 0V11V4a1.5 1.5 0 0 1 3 0v7V6a1.5 1.5 0 0 1 3 0v8.5c0 4-2 6.5-5.5 6.5-3 0-4.5-1.5-6-4.5L4 13.5a1.4 1.4 0 0 1 2.3-1.5L8 14z',
  moon: 'M20 14.5A8.5 8.5 0 0 1 9.5 4 8.5 8.5 0 1 0 20 14.5z',
  baby: 'M12 3.5a3 3 0 1 0 0 6a3 3 0 0 0 0-6zM7 12.5h10M9 12.5V17l-2.5 3.5M15 12.5V17l2.5 3.5M9 17h6',
  tools: 'M14.5 6.5a4 4 0 0 1 5-4l-2.5 3 1.5 1.5 3-2.5a4.3 4.3 0 0 1-5.5 5L7 18.5 5.5 21 3 18.5 5.5 17z',

  // time
  calendar,
  'calendar-sync':
    'M20 11V6H4v14h6M4 10h16M8 3v4M16 3v4M21 16.5a4 4 0 0 0-7.5-1M13 13v2.8h2.8M13.5 18.5a4 4 0 0 0 7.5 1M21.5 22v-2.8h-2.8',
  clock: `${circle}M12 7v5l3.5 2`,

  // device
  keyboard:
    'M2.5 6h19v12h-19zM6 9.5h.01M9 9.5h.01M12 9.5h.01M15 9.5h.01M18 9.5h.01M6 12h.01M18 12h.01M9 12h6M8 15h8',
  'keyboard-off':
    'M2.5 6h19v12h-19zM6 9.5h.01M9 9.5h.01M12 9.5h.01M15 9.5h.01M18 9.5h.01M6 12h.01M18 12h.01M8 15h8M4 21L20 3',
  cloud,
  'cloud-sync':
    'M7 18a4.3 4.3 0 0 1-.6-8.5A6 6 0 0 1 18 9a4.5 4.5 0 0 1 2.8 6M17.5 16.5a4 4 0 0 0-7-.5M10 13.5v2.8h2.8M10.5 18.8a4 4 0 0 0 7 .5M18 21.8V19h-2.8',
  'cloud-off': `${cloud}M4 21L20 4`,
  'cloud-download':
    'M7 17.5a4.3 4.3 0 0 1-.6-8.5A6 6 0 0 1 18 8.5a4.5 4.5 0 0 1-.5 9M12 11v10M8.5 17.5L12 21l3.5-3.5',
  camera,
  'camera-plus': 'M14 20H3V7h4l2-3h6l2 3h4v6M12 9.5a3.5 3.5 0 1 0 3.3 4.7M19 16v6M16 19h6',
  image: 'M3 4h18v16H3zM3 17l5.5-5.5 4.5 4.5 3-3 5 5M15.5 7.5a1.5 1.5 0 1 0 0 3a1.5 1.5 0 0 0 0-3z',
  grid: 'M4 4h6.5v6.5H4zM13.5 4H20v6.5h-6.5zM4 13.5h6.5V20H4zM13.5 13.5H20V20h-6.5z',
  'business-card':
    'M3 5h18v14H3zM8.5 9a1.8 1.8 0 1 0 0 3.6a1.8 1.8 0 0 0 0-3.6zM5.5 16.5c.5-1.5 1.5-2 3-2s2.5.5 3 2M14.5 10H18M14.5 14H18',
  crosslines: 'M3 3l18 18M21 3L3 21',

  'nuv-logo': logo,

  /** Stands where the server names a picture that this app doesn't know: the server may be newer. */
  unknown: 'M5 5h14v14H5zM9.5 9.8a2.5 2.5 0 1 1 3.5 2.3c-.7.3-1 .8-1 1.4M12 16.2v.01',
} satisfies Record<string, Picture>;
/**
 * The exact names, because the table is checked with satisfies instead of being typed as a Record,
 * which would widen them to string. A new entry above is a valid name at once, and a removed one
 * makes the mappings below that still use it fail to compile.
 */
export type IconName = keyof typeof pictures;

/** What the server's menu and forms call the pictures above. */
const serverNames: Record<string, IconName> = {
  ok: 'checkmark',
  check: 'checkmark',
  back: 'arrow-back',
  next: 'chevron-forward',
  up: 'chevron-up',
  down: 'chevron-down',
  plus: 'add',
  minus: 'remove',
  more: 'ellipsis-vertical',
  user: 'person',
  'phone-call': 'phone',
  call: 'phone',
  'send-email': 'mail',
  email: 'mail',
  preview: 'eye',
  'edit-property': 'create',
  edit: 'create',
  delete: 'trash',
  'trash-bin': 'trash',
  findlocation: 'locate',
  location: 'map-marker',
  crossline: 'crosslines',
  date: 'calendar',
  time: 'clock',
  barcode: 'barcode-scan',
  gallery: 'image',
  'chatbubble-ellipses': 'chat',
  'checkbox-null': 'square',
  // an entry that is no favourite yet shows the open star
  'star-filled': 'star-outlined',
  'alert-default': 'notifications',
  'alert-info': 'info',
  'alert-warning': 'warning',
  'alert-error': 'error',
  'alert-success': 'checkmark-circle',
  'list-img-default': 'image',
  'menu-default': 'grid',
  // business areas, as the server's menu names their pictures
  cari: 'people',
  stok: 'cube',
  depo: 'warehouse',
  satis: 'cart',
  fatura: 'receipt',
  siparis: 'clipboard',
  irsaliye: 'truck',
  kasa: 'cash',
  banka: 'bank',
  muhasebe: 'calculator',
  personel: 'business-card',
  otel: 'bed',
  restoran: 'restaurant',
  uretim: 'factory',
  proje: 'map',
  servis: 'tools',
  crm: 'chat',
  edonusum: 'document-text',
  rapor: 'chart',
  sistem: 'settings',
  bayi: 'store',
  'logo-bottom': 'nuv-logo',
};

/**
 * Returns the picture that the server means, in any of its spellings: "ico_back_light", "save-outline". "unknown" if
 * the app has none for it.
 */
export function iconOfServer(name: string | undefined): IconName {
  // The order matters: the endings are matched with their underscores, so these become hyphens
  // only afterwards. "ico_back_light" turns into "back_light", then "back", which the table of
  // server names maps to "arrow-back". At most one prefix and one ending are removed, and upper
  // case is not converted. "star-outlined" stays whole, since the pattern wants the text to end in
  // "-outline".
  const plain = (name ?? '')
    .replace(/^(ico_|md-|ios-)/, '')
    .replace(/(_light|_dark|_white|-outline)$/, '')
    .replaceAll('_', '-');
  // The app's own names come first, so "save-outline" gives "save" directly, and an entry in
  // serverNames with the name of a picture would never be reached. Object.hasOwn ignores inherited
  // properties: a name like "constructor" must not count as a picture.
  if (Object.hasOwn(pictures, plain)) return plain as IconName;
  // One step only, because the values are names of pictures and not further server names:
  // "alert_info" becomes "alert-info" and then "info". A missing name is found in neither table
  // and ends as "unknown".
  return Object.hasOwn(serverNames, plain) ? serverNames[plain]! : 'unknown';
}

/** Returns what is to be drawn for an icon, from the lowest layer to the highest. */
export function layersOf(name: IconName): Layer[] {
  // The declared type turns the many literal types of the table into text or list, which the check
  // below can tell apart.
  const picture: Picture = pictures[name];
  // A text becomes a new one-layer list on each call, so its identity can't serve to detect
  // changes. A list is returned as it stands in the table, not copied: callers must not modify it,
  // or the icon changes everywhere.
  return typeof picture === 'string' ? [{ d: picture }] : picture;
}
