/*
 * Defines the form of a task and the two line forms for its notes and linked documents. Choosing a
 * type loads its steps; the step then sets the department, may set the users, and may demand a
 * note before the task is stored. Values beginning with $ carry this state from the rules to look,
 * to the checks and, through f.up, to the note form. A second group of rules keeps the planned end
 * and the estimated hours in line with the planned start.
 */
import { data } from '@/core/data';
import { clock, timeOf } from '@/core/days';
import { isSet } from '@/core/flags';
import { hasKey, keyOf, keyText, sameKey } from '@/core/keys';
import { resultOf } from '@/core/webservice';
import { defineForm, defineLineForm } from '@/framework/form/define';
import { type Entry, emptiedBy, sameNamed } from '@/framework/form/offered';
import { choicesOf, valueName } from '@/framework/form/template';
import type { Form, Rule, Tab, Values } from '@/framework/form/types';
import { each, startSalesPerson } from '@/framework/form/vouchers';
import type { Io } from '@/framework/io';
import { design } from '@/framework/rows/design';
import { contactOf } from '../contact';
import { notLinked, openDocument, openedFor, pickedFrom } from './linked';
import { endDay, hoursBetween, keysOf, nextHour, offered, type Step } from './rules';

const [TYPE, STEP] = ['_key_gts_gorev_tipi', '_key_gts_gorev_surec'] as const;
/**
 * These five fields stand or fall together: look makes them all required while the task is planned
 * and drops them all when it isn't.
 */
const PLAN = 'planlamatarihi1 planlamatarihi2 planlamasaati1 planlamasaati2 tahminisuresaat';

const stepIn = (f: Form, key: unknown): Step | undefined =>
  f.v.$steps?.find((one: Step) => keyText(one._key) === keyText(keyOf(key)));

const named = (steps?: Step[]) => steps?.map((step): Entry => [step._key, step.aciklama]);

/** Who has to know of the step, and where it belongs. */
const belongsTo = (step: Step | undefined): Values =>
  step
    ? {
        ilgilikullanicikeys: [step.ilgilikullanicikeys ?? []].flat(),
        _key_sis_departman: step._key_sis_departman ?? 0,
      }
    : {};

/**
 * $note makes the first check of the form ask for a note before the save, and $category makes the
 * note form insist on categories. A step that demands categories but no note has no effect here,
 * as the categories are entered in the note.
 */
const asked = (step: Step | undefined): Values =>
  step && isSet(step.notgir)
    ? { $note: 'asked', ...(isSet(step.zorunlukategorisecimi) && { $category: true }) }
    : {};

const typeOf = (io: Io, type: unknown): Promise<Values | undefined> =>
  hasKey(keyOf(type))
    ? io.call('gts_gorev_tipi_getir', { key: keyText(keyOf(type)) }).then(resultOf)
    : Promise.resolve(undefined);

/** Those who follow every task of a type. */
function usualFollowers(type: Values): Values[] {
  // The flattening takes a missing value, a single key or a list. With _user 12 and default
  // followers 7 and 12 the keys are 12, 7, 12; filtering the user list by them still gives user 12
  // once, and a key that isn't in that list is left out.
  const keys = [type._user, ...[type.defaulttakipcikullanicikeys ?? []].flat()].map(one =>
    keyText(keyOf(one)),
  );
  return data.kullaniciList.filter(one => keys.includes(keyText(one._key)));
}

/** Users are kept as a text of keys: "12,7". */
const people = (kept: unknown): unknown =>
  typeof kept === 'string'
    ? keysOf(kept).map(key => data.kullaniciList.find(one => keyText(one._key) === key) ?? { _key: key })
    : kept;

/** A task begins with its type, which not everybody may see. */
const seesTypes: Rule = {
  on: 'open',
  async run(f, io) {
    if (f.may('gts.gts1900.01')) return;
    await io.ask('Yetki Hatası', 'Yetki ya da yetkileriniz yok, Görev Tipleri Görüntüleme', ['Tamam']);
    return { close: true };
  },
};

const process: Rule[] = [
  {
    on: 'open',
    // The record holds just the key of its type, so the steps have to be fetched before the step
    // field has anything to offer. $from is taken from the stored record and so stays the step the
    // task had when it was opened.
    async run(f, io) {
      if (f.mode === 'New') return;
      const type = await typeOf(io, f.v._key_gts_gorev_tipi);
      return type
        ? { set: { $steps: type.m_surecler ?? [], $from: keyOf(f.record._key_gts_gorev_surec) } }
        : undefined;
    },
  },
  {
    on: '_key_gts_gorev_tipi',
    by: 'form',
    async run(f, io, { value }) {
      if (!hasKey(keyOf(value)))
        return {
          set: {
            $steps: [],
            $from: undefined,
            _key_gts_gorev_surec: '',
            ilgilikullanicikeys: [],
            _key_sis_departman: null,
          },
        };
      // The user can go on typing during this wait. That is why the code below asks f.typed what
      // has been set since the type was chosen, instead of simply filling everything in.
      const type = await typeOf(io, value);
      const steps: Step[] = type?.m_surecler ?? [];
      const [first] = steps;
      // Two cases end here. A type that couldn't be read is emptied, so that it has to be chosen
      // again; a type without steps stays, and look locks the step field because there is nothing
      // to choose.
      if (!type || !first) {
        if (!type) io.say('Görev tipi okunamadı. Tipi yeniden seçin.');
        // A step of the type before would be stored with this one.
        return { set: { ...(!type && { [TYPE]: null }), [STEP]: '', $steps: [] } };
      }
      // Who has picked a step since was still offered those of the type before.
      const isPicked = f.typed(TYPE, STEP) === STEP;
      const key = isPicked ? sameNamed(f.v[STEP], named(f.v.$steps), named(steps), first._key) : first._key;
      const step = steps.find(one => sameKey(one._key, key));
      const follows = {
        planlamadurumu: type.planlamadurumu,
        takipcikullanicikeys: usualFollowers(type),
        ...belongsTo(step),
        ...asked(step),
      };
      // What the user has set himself since stays, and nobody doesn't take the place of those he has picked.
      const isOwn = (name: string, value: unknown) =>
        f.typed(TYPE, name) === name || (f.typed(name) && Array.isArray(value) && !value.length);
      // A value the user has set after choosing the type is left out of set. One he had set before
      // is replaced, unless the type brings an empty list: followers picked earlier survive a type
      // without usual followers, but give way to one that has some.
      return {
        // A step of another type is none, nor is its department.
        anew: true,
        set: {
          $steps: steps,
          $from: first._key,
          [STEP]: key,
          ...Object.fromEntries(Object.entries(follows).filter(one => !isOwn(...one))),
        },
      };
    },
  },
  {
    on: '_key_gts_gorev_surec',
    // The department always follows the step, but the users are replaced only if the step names
    // some. A step with department 5 and no users changes the department and keeps whoever was
    // picked.
    run(f, _, { value }) {
      const step = stepIn(f, value);
      const { ilgilikullanicikeys: users, ...department } = belongsTo(step);
      return { set: { ...department, ...(users?.length && { ilgilikullanicikeys: users }), ...asked(step) } };
    },
  },
  // One note is enough, however often the save is tried.
  { on: 'm_notlar', run: () => ({ set: { $note: undefined } }) },
];

const plan: Rule[] = [
  {
    on: 'planlamasaati1',
    run: (f, _, { value }) => ({
      set: {
        planlamasaati2: value,
        // One that was to begin late in the evening would end the next day.
        ...(f.mode === 'New' && !f.typed('planlamatarihi2') && { planlamatarihi2: f.v.planlamatarihi1 }),
      },
    }),
  },
  {
    on: 'planlamatarihi1',
    run: ({ v }, _, { value }) => ({ set: { planlamatarihi2: endDay(value, v) } }),
  },
  {
    on: ['planlamatarihi1', 'planlamasaati1', 'planlamatarihi2', 'planlamasaati2'],
    by: 'form',
    // A change to any of the four fields overwrites the estimate, even one typed by hand. If
    // hoursBetween gives undefined, the estimate stays as it is.
    run({ v }) {
      const hours = hoursBetween(v.planlamatarihi1, v.planlamasaati1, v.planlamatarihi2, v.planlamasaati2);
      return hours === undefined ? undefined : { set: { tahminisuresaat: hours } };
    },
  },
];

/** People who speak for the account. */
function contacts(f: Form): [string, string, string][] {
  // Without an account the first condition stands alone. With account 42 the contacts must also
  // have 42 in yetkili_cari_key_list.
  const account = keyOf(f.v._key_scf_carikart);
  return [
    ['kayitturu', '=', 'R'],
    ...(hasKey(account)
      ? [['yetkili_cari_key_list', 'IN', keyText(account)] as [string, string, string]]
      : []),
  ];
}

/** What has been said and attached is changed, and removed, under the same rights as in the list of notes. */
const ofOthers: Pick<Tab, 'fixed' | 'keep'> = {
  // A line without a key hasn't been stored yet, so its writer can still change or remove it
  // without these rights. The text returned by keep is the reason why a line stays; undefined lets
  // it go.
  fixed: (line, f) => hasKey(line._key) && !f.may('gts.gts2000.03'),
  keep: (_, line, f) =>
    hasKey(line._key) && !f.may('gts.gts2000.04') ? 'Görüşme notlarını silme yetkiniz yok.' : undefined,
};

export const Gts1001 = defineForm({
  code: 'Gts1001',
  // A copy is where its source was: of a finished task it is finished, too, unless somebody notices.
  lead: ['aciklama', STEP],
  title: 'Görev Tanımı',
  template: ['gts1001', ''],
  api: 'gts_gorev',
  clears: ['gorevno', 'tamamlanmayuzdesi'],
  // Turns the stored texts of keys into users for the lookups. If user 7 isn't in the user list,
  // "12,7" becomes user 12 and { _key: '7' }, so an unknown follower isn't lost.
  fit: task => ({
    ...task,
    ilgilikullanicikeys: people(task.ilgilikullanicikeys),
    takipcikullanicikeys: people(task.takipcikullanicikeys),
  }),
  // The account may come under either name: the list of opportunities hands its task action
  // _key_scf_carikart, the list of prospects carikartkodu.
  first: f => ({
    _key_scf_carikart: f.opener._key_scf_carikart ?? f.opener.carikartkodu,
    _key_shy_servisformu: f.opener.isServisFormuData || undefined,
    _key_sis_doviz: f.my.currency,
    aciklama: f.opener.aciklama,
    note: f.opener.note,
    // A copy is planned for the same time.
    ...(!f.copy && nextHour(clock())),
  }),
  // A later entry replaces an earlier one for the same field as a whole. The type and the step
  // therefore repeat must: true, which they would otherwise lose.
  look(f) {
    const planned = isSet(f.v.planlamadurumu, true);
    const mayPlan = f.may('gts.gts1000.18');
    // The choices start from $from and not from the step now selected. Otherwise picking a step
    // would at once change what is offered, and a wrong pick might not be taken back.
    const steps = offered(f.v.$steps ?? [], stepIn(f, f.v.$from));
    return {
      ...each('gorevno _key_gts_gorev_tipi _key_gts_gorev_surec note', { must: true }),
      ...each(PLAN, planned ? { must: true, lock: !mayPlan || undefined } : { show: 'drop' }),
      ...each('planlamadurumu tamamlanmayuzdesi', { lock: !mayPlan || undefined }),
      _key_gts_gorev_tipi: { must: true, lock: (f.mode === 'Modify' && !f.copy) || undefined },
      _key_gts_gorev_surec: {
        must: true,
        kind: 'combo',
        lock: !steps.length,
        choices: steps.map(step => [step._key, step.aciklama]),
      },
      ...each('ilgilikullanicikeys takipcikullanicikeys', { kind: 'mlookup' }),
      // Tasks lead to people who aren't customers yet, too.
      _key_scf_carikart: { params: true, lock: f.opener.fromDagitim || undefined },
      _key_shy_servisformu: { lock: Boolean(f.opener.isServisFormuData) || undefined },
      _key_sis_rehber_karti: { filter: contacts(f) },
    };
  },
  whole: [PLAN],
  rules: [
    seesTypes,
    startSalesPerson(),
    contactOf(contacts),
    ...process,
    ...plan,
    { on: 'press:belge_incele', run: openDocument },
  ],
  tabs: [
    {
      tag: 'm_notlar',
      form: 'Gts1001Notlar',
      ...ofOthers,
      gone: 'Not silindi.',
      add: f => f.may('gts.gts2000.02'),
      card: design(
        ['gorusmesekli #FF6D00 16 left', 'tarih+"/"+saat #666666 14 right'],
        ['note black 14 left 5'],
      ),
    },
    {
      tag: 'm_belgeler',
      form: 'Gts1001Belgeler',
      ...ofOthers,
      first: openedFor,
      gone: 'Belge silindi.',
      add: f => f.may('gts.gts2000.02'),
      card: design(
        ['belgeturu #FF6D00 16 left', '_key_belge.fisno #666666 14 right'],
        ['aciklama black 14 left 5'],
      ),
      actions: [{ key: 'belge_incele', text: 'İncele', views: true }],
    },
  ],
  checks: [
    // The step that was chosen wants to know what was said: the note comes first, then the task is stored.
    async (f, io) => {
      // Runs before 'must'. Without a note the returned text stops the save; once a note is added,
      // the rule on m_notlar clears $note, so a second attempt to save doesn't ask again.
      if (f.v.$note !== 'asked') return undefined;
      return (await io.add('m_notlar')) ? undefined : 'Seçilen süreç için görüşme notu girilmelidir.';
    },
    'must',
  ],
});

/**
 * The order counts: the first empty field decides which message is shown. Blanks alone count as
 * empty, because the value is trimmed.
 */
const MUST: [name: string, text: string][] = [
  ['note', 'Görüşme notu boş bırakılmamalıdır!'],
  ['gorusmesekli', 'Görüşme şekli boş bırakılmamalıdır!'],
];

export const Gts1001Notlar = defineLineForm({
  code: 'Gts1001Notlar',
  title: 'Görüşme Notu',
  look: f => ({
    _key_sis_kullanici: { lock: true },
    _key_gts_gorusme_kategori: { show: false },
    _key_gts_gorusme_kategorileri: { must: f.up?.v.$category || undefined },
  }),
  first: f => ({ _key_sis_kullanici: f.my.user, tarih: f.my.today, saat: `${timeOf(clock())}:00` }),
  rules: [
    {
      on: '_key_sis_seviyekodu',
      // Takes the code from the chosen row or, without one, from the value itself. Clearing the
      // level empties yetkikodu, too.
      run: (_, __, { value, row }) => ({ set: { yetkikodu: (row ?? value)?.kod ?? '' } }),
    },
  ],
  checks: [
    f => MUST.find(([name]) => !String(f.v[name] ?? '').trim())?.[1],
    f =>
      f.up?.v.$category && !keysOf(f.v._key_gts_gorusme_kategorileri).length
        ? 'Görüşme kategorileri boş bırakılmamalıdır!'
        : undefined,
  ],
});

export const Gts1001Belgeler = defineLineForm({
  code: 'Gts1001Belgeler',
  title: 'İlişkili Belge',
  // Rewrites the choices of belgeturu in the template before the form uses them, leaving out the
  // kinds in notLinked. widgetinit holds text, so the shortened list is turned into JSON again.
  pages(pages) {
    for (const field of pages.flatMap(page => page.alanlar))
      if (valueName(field.fieldname) === 'belgeturu')
        field.widgetinit = JSON.stringify(
          choicesOf(field).filter(([kind]) => !notLinked.includes(String(kind))),
        );
  },
  // Where a document is picked from depends on its kind, so _key_belge is tied to belgeturu by the
  // rule below: a document picked for one kind means nothing under another.
  look: f => ({
    _key_belge: { title: 'Fiş No', ...pickedFrom(keyOf(f.v.belgeturu)) },
    aciklama: { title: 'Not' },
  }),
  rules: [emptiedBy('belgeturu', '_key_belge')],
});
