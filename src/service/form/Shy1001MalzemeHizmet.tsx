/*
 * Lets the user edit one material or service line of an open service form. An `OpenItem` is built
 * once for the screen from the session's edit of the line, the pages cut from the form's template,
 * and the functions that derive field behaviour and displayed values from the line. The line stays
 * in the service's session, and the item's form is also followed by the service, so both work on
 * the same entry.
 */
import { data } from '@/core/data';
import { keyOf, sameKey } from '@/core/keys';
import { useOpened } from '@/core/navigation';
import { ItemScreen } from '@/framework/form/ItemScreen';
import { lineTitle } from '@/framework/form/lineTitle';
import type { Page } from '@/framework/form/template';
import type { Look, Looks } from '@/framework/form/types';
import { VariantLines } from '@/framework/session/DetailLines';
import type { LineId, Row } from '@/framework/session/editingSession';
import { cardOf, unitsOf } from '@/framework/session/lineCard';
import { OpenItem } from '@/framework/session/openItem';
import { readAnew } from '@/framework/session/reads';
import type { OpenService } from './openService';
import { serviceSession } from './serviceSession';

const UNIT = '_key_scf_kalem_birimleri';
const VARIANTS = 'm_varyantlar';
const DYNAMIC = /^__dinamik__./;

/** What the item is decides where it is looked up, and whether it has serials. */
export function lineLooks(line: Row): Looks {
  const item = cardOf(line);
  const isService = line.kalemturu === 'HZMT';
  const isTracked = item.takip === 'S';
  const card: Look = isService
    ? {
        title: 'Hizmet Kodu',
        list: 'scf2800',
        code: 'hizmetkartkodu',
        filter: [['hizmetkartturu', '=', 'V']],
      }
    : { title: 'Stok Kodu', list: 'scf2300', code: 'stokkartkodu' };
  // For an item with the code 'K1' the list is narrowed to `turu` = 'S', `durumu` > '0' and
  // `stokkodu` = 'K1'. The filter is used only if `takip` is 'S'; otherwise the serial field is
  // locked.
  const serials: [string, string, unknown][] = [
    ['turu', '=', 'S'],
    ['durumu', '>', '0'],
    ['stokkodu', '=', item.stokkartkodu],
  ];
  // The last entry is conditional: spreading `false` adds nothing, so `dovizkuru` is locked only
  // if the line's currency is the main one.
  return {
    kalemturu: { lock: true },
    _key_kalemturu: { ...card, must: true, clear: false },
    _key_scf_stokkart: { must: true, clear: false },
    serikeys: isTracked ? { filter: serials } : { lock: true },
    [UNIT]: { choices: unitsOf(line).units },
    ...(sameKey(keyOf(line._key_sis_doviz), data.anadovizkey) && { dovizkuru: { lock: true } }),
  };
}

/** The item's own fields stand with the item. */
function shown(line: Row): Row {
  // The pattern needs at least one character after the prefix. These fields are spread after the
  // line's, so they win over equal names, and the unit comes last so that the chosen one replaces
  // whatever the line holds.
  const own = Object.entries(cardOf(line)).filter(([name]) => DYNAMIC.test(name));
  return {
    ...line,
    ...Object.fromEntries(own),
    [UNIT]: unitsOf(line).chosen,
  };
}

/**
 * Works on copies, so the form's own template keeps its `tagname` and `pagetype`. A line with two
 * variants gets two pages, a line with none gets one, and without a matching template page the
 * result is empty.
 */
function linePages(pages: readonly Page[], line: Row): Page[] {
  const page = pages.find(one => one.tagname === serviceSession.lines);
  if (!page) return [];
  const [variants] = page.subpages ?? [];
  return [
    { ...page, pagetype: 'Normal', tagname: undefined },
    ...(variants && line[VARIANTS]?.length ? [{ ...variants, tagname: VARIANTS }] : []),
  ];
}

interface Props {
  componentId: string;
  service: OpenService;
  id: LineId;
}

/** One material or service of an open form; each change is computed by the server. */
export function Shy1001MalzemeHizmet({ componentId, service, id }: Props) {
  const { session } = service;
  // `item` has a written type because its initializer refers to it in `parts`; that function runs
  // only later, when `item` is set.
  const make = () => {
    const pages = linePages(service.pages, session.lineOf(id) ?? {});
    const item: OpenItem = new OpenItem(componentId, {
      document: service,
      edit: session.editLine(id),
      pages,
      locked: service.isViewed || !!service.form?.linesLocked,
      look: lineLooks,
      shown,
      // Serials numbered 'A1', null and 'B2' become 'A1;;B2', and a cleared field becomes an empty
      // text. Changing another field brings no second change.
      also: (field, value) =>
        field === 'serikeys'
          ? ['serikeysnumaralar', ((value as Row[]) ?? []).map(one => one.numarasi ?? '').join(';')]
          : undefined,
      onKept: () => readAnew(service, id),
      parts: { [VARIANTS]: () => <VariantLines document={service} id={id} open={item} /> },
    });
    // Must come after the construction, since it needs the item's form.
    service.halfItem.follow(() => ({ line: id }), componentId, item.form);
    return item;
  };
  const open = useOpened(componentId, make, item => void item.begin());
  const pagename = service.pages.find(one => one.tagname === serviceSession.lines)?.pagename ?? '';
  return <ItemScreen open={open} title={lineTitle(pagename)} onNextCode={service.addNext} />;
}
