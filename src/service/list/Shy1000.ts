/*
 * Defines the list of service forms: how it is searched and filtered, what a row shows, and what
 * can be done with a form from its row menu and reports. The entries built with `changing`, on
 * which `choosing` and `confirming` rest, share one contract: true or false from `run` has the
 * list read again, undefined leaves it alone. They hand the actual change to `updateForm`,
 * `changeProcess`, `recordWork` or `follow`. Entries that open another screen about a form mostly
 * take their parameters from the row through `belonging`.
 */
import { ensureUserList } from '@/core/backgroundData';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { servicePriorities } from '@/core/methods';
import { translate } from '@/core/translate';
import { appServices } from '@/framework/appServices';
import { defineList } from '@/framework/list/defineList';
import { createSearchPart } from '@/framework/list/listRequest';
import { fetchRows } from '@/framework/list/listService';
import {
  copyAction,
  designAction,
  filesAction,
  photosAction,
  removeAction,
  reportAction,
  screenAction,
  standardRights,
  viewAction,
} from '@/framework/list/standardActions';
import {
  type Choice,
  type ListAction,
  type ListContext,
  type ListOption,
  NO_RESTRICTION,
} from '@/framework/list/types';
import { newTaskAction, recordReportAction, tasksAction } from '@/framework/records/menuActions';
import { recordForms } from '@/framework/records/recordForms';
import { rowDesign } from '@/framework/rows/rowDesign';
import { pickOption } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { askSignature } from '@/ui/signature/askSignature';
import { processesOf } from '../process';
import { customerOf, describeEndedWarranty, MAIN, rowNow, type ServiceRow, UNDER_WARRANTY } from '../row';
import { finishSigning, signaturesOf } from '../signature';
import { askWork, type Solution, type Work } from './askWork';
import { changeProcess, follow, isClosed, recordWork, updateForm, workIn } from './changeProcess';
import { showSignatures } from './showSignatures';
import { Unsaved } from './Unsaved';

/**
 * Serves both the department filter and the entry that passes a form on to a department. If the
 * rows can't be read, the result is an empty list, so that callers need no case of their own for
 * it.
 */
async function departments(): Promise<Choice[]> {
  const rows = await fetchRows('sis_departman_listele');
  return (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
}

/** Whoever may see only their own department has it in every request. */
const isRestricted = (list: ListContext) =>
  !list.hasRight('shy.shy1000.06') && hasKey(data.ontanimli__key_sis_departman);

const department: ListOption = {
  key: '_key_sis_departman',
  title: 'Departman',
  limitsAccess: true,
  isLocked: isRestricted,
  // The entry '...' lifts the filter, so it is left out for a restricted user. It is also left out
  // when no departments came back, as it would then be the sole choice.
  fetchChoices: async list => {
    const all = await departments();
    return isRestricted(list) || !all.length ? all : [[NO_RESTRICTION, '...'], ...all];
  },
  // Starts with the user's own department even if he may see others; without one, the filter
  // starts open.
  initialValue: () => keyText(data.ontanimli__key_sis_departman) || NO_RESTRICTION,
};

/**
 * The list opens on 'A', so closed and cancelled forms appear after the user has picked another
 * state or 'Hepsi'.
 */
const state: ListOption = {
  key: 'durum',
  title: 'Durum',
  choices: [
    ['R', 'Rezervasyon'],
    ['A', 'Açık'],
    ['K', 'Kapalı'],
    ['İ', 'İptal'],
    [NO_RESTRICTION, 'Hepsi'],
  ],
  initialValue: 'A',
};

/**
 * An entry that changes a form: a closed one says so before anything is asked. `run` answers undefined where the user
 * has chosen nothing. A change that is refused often meets a colleague's, so the list is read again then, too.
 */
const changing = (
  key: string,
  text: string,
  run: (row: ServiceRow, list: ListContext) => Promise<boolean | undefined>,
): ListAction<ServiceRow> => ({
  key,
  text,
  right: 'change',
  run: async (row, list) => {
    if (!isClosed(appServices, row) && (await run(row, list)) !== undefined) list.reload();
  },
});

/** Who chooses for a form reads for whose: what he picks holds at once. */
const titleFor = (row: ServiceRow, text: string) => `${customerOf(row)}: ${translate._(text)}`;

/** One value of a form, chosen from a list. */
const choosing = (
  key: string,
  text: string,
  field: string,
  options: () => Choice[] | undefined | Promise<Choice[]>,
  sent: (chosen: string) => unknown = chosen => chosen,
) =>
  changing(key, text, async row => {
    // `options` may answer with an array, undefined or a promise; `Promise.resolve` makes one case
    // of the three.
    const all = await waitWithProgress(text, Promise.resolve(options()));
    const title = titleFor(row, text);
    // Without options no picker opens: `chosen` is then undefined, just as when the user picks
    // nothing, and the list isn't read again.
    const chosen = all && (await pickOption({ title, options: all, value: keyText(row[field]) }));
    if (chosen === undefined) return undefined;
    // Tells from a row whether the form has the chosen value already. It compares with the key as
    // picked, not with what `sent` makes of it: for a user, '7' is compared, while [7] is sent.
    const isIn = (now: ServiceRow) => sameKey(now[field], chosen);
    // Any state but 'stored' gives false, not undefined, so that the list is read again after a
    // refusal, too.
    return (await updateForm(appServices, row, { [field]: sent(String(chosen)) }, isIn)).state === 'stored';
  });

/**
 * Builds an entry that asks a yes/no question before `run`. What `describeObjection` returns is
 * put into the question as a line of its own, but doesn't stop the user from going on; without an
 * objection, `filter(Boolean)` drops the line.
 */
const confirming = (
  key: string,
  text: string,
  question: string,
  run: (row: ServiceRow) => Promise<boolean>,
  describeObjection: (row: ServiceRow) => string | undefined = () => undefined,
) =>
  changing(key, text, async row => {
    const answer = await appServices.askUser(
      'Uyarı!',
      [customerOf(row), describeObjection(row), `<<${row.fisno}>> ${question}`].filter(Boolean).join('\n'),
      ['Evet', 'Hayır'],
      'Warning',
    );
    // An answer other than 'Evet' counts as no choice: undefined, so nothing is changed or read
    // again.
    return answer === 'Evet' ? run(row) : undefined;
  });

/**
 * Asks what work was done on a form. Undefined if the solutions couldn't be read or `askWork` gave
 * nothing. Stores nothing itself: the caller passes the result on, either to `recordWork` or
 * through `changeProcess`.
 */
async function enterWork(row: ServiceRow): Promise<(Work & { text: string }) | undefined> {
  const filters = [{ field: 'turu', operator: '=', value: 'C' }];
  const reads = fetchRows('shy_soruncozumturu_listele', { filters, limit: 0, offset: 0 });
  const rows = await waitWithProgress('Yapılan İşlem', reads);
  if (!rows) return undefined;
  const solutions = rows.map((one): Solution => [keyText(one._key), one.aciklama]);
  const about = [row.fisno, row.formtipi, row.surecack, customerOf(row)].join(' - ');
  const work = await askWork({ about, solutions });
  // Adds the name of the chosen solution to its key: with solutions [['3', 'Temizlik']] and
  // solution '3', `text` is 'Temizlik'. It is '' if the key isn't among them.
  return work && { ...work, text: solutions.find(([key]) => key === work.solution)?.[1] ?? '' };
}

const moveOn = changing('surec_degistir', 'Süreç Değiştir', async listed => {
  // The customer signs for the form as it is now, not as it was when the list was read.
  const reads = Promise.all([
    rowNow(appServices, listed._key),
    processesOf(appServices, listed._key_shy_servisformu_tipi),
  ]);
  // If the reading gives nothing, `?? []` leaves both undefined. That differs from a `row` of
  // null, which means that the form no longer exists.
  const [row, all] = (await waitWithProgress('Süreç Değiştir', reads)) ?? [];
  if (row === null) appServices.showMessage(`${listed.fisno} numaralı servis formu bulunamadı.`);
  // A form that is gone answers true, so that the list is read again and can drop it. If something
  // just couldn't be read, the answer is undefined and the list stays.
  if (!row || !all) return row === null || undefined;
  // The process that the form is in now is no choice. This goes by the row just read, since a
  // colleague may have moved the form after the list was loaded.
  const others = all.filter(one => !sameKey(one._key, row._key_shy_servisformu_tipi_sureci));
  const options = others.map((one): Choice => [keyText(one._key), one.aciklama]);
  const key = await pickOption({ title: titleFor(row, 'Süreç Değiştir'), options });
  const process = others.find(one => keyText(one._key) === key);
  // If nothing was picked, `process` is undefined and so is the answer. The signature and the work
  // are passed as functions, so that `changeProcess` decides whether and when to ask for them;
  // `work` uses the fresh row.
  return (
    process && changeProcess(appServices, row, process, { sign: askSignature, work: () => enterWork(row) })
  );
});

/**
 * Not built with `changing`, as it just shows what is stored: it therefore works for closed forms,
 * too, and doesn't read the list again.
 */
const signatures: ListAction<ServiceRow> = {
  key: 'image_manager',
  text: 'İmza',
  async run(row) {
    const reads = Promise.all([signaturesOf(appServices, row._key), processesOf(appServices)]);
    const [stored, processes] = (await waitWithProgress('İmza', reads)) ?? [];
    // Three outcomes: signatures are shown, an empty list gives a message, and undefined, when the
    // reading gave nothing, does nothing here. Missing processes don't keep the signatures from
    // being shown.
    if (stored?.length) void showSignatures(stored, processes ?? []);
    else if (stored) appServices.showMessage(`${row.fisno} numaralı servis formunda imza yok.`, 'Info');
  },
};

/**
 * The customer in the shape of a record of his own, put together from the fields of the form's
 * row, so that nothing has to be read for it.
 */
const account = ({ _key_scf_carikart, cariunvan, carikartkodu }: ServiceRow) => ({
  _key: _key_scf_carikart,
  unvan: cariunvan,
  carikartkodu,
});
const itself = ({ _key, fisno }: ServiceRow) => ({ _key, fisno });
/** A new task or note about the form starts with it and its customer. */
const belonging = (row: ServiceRow) => ({
  _key_shy_servisformu: itself(row),
  _key_scf_carikart: account(row),
  carikartkodu: account(row),
});

/**
 * Looks in the user list already on the device; undefined if the user isn't in it.
 */
const userOf = (key: Key | undefined) => data.kullaniciList.find(user => sameKey(user._key, key));

/** To the customer, or to the colleague whose form it is. */
const sms: ListAction<ServiceRow> = {
  key: 'sms_gonder',
  text: 'SMS Gönder',
  screen: 'Sms1001',
  // The colleague is the first of the form's users: of '12,15' it is 12. A number that isn't known
  // becomes '', and its choice is still offered, without a number.
  async run(row, list) {
    const cepTelMusteri = String(row.ceptel ?? '');
    const cepTelTeknisyen = String(userOf(String(row.ilgilikullanicikeys ?? '').split(',')[0])?.ceptel ?? '');
    const kime = await pickOption({
      title: 'SMS Gönder',
      options: [
        ['M', `Müşteri ${cepTelMusteri}`],
        ['T', `Teknisyen ${cepTelTeknisyen}`],
      ],
    });
    if (!kime) return;
    const recipient = { kime, cepTelMusteri, cepTelTeknisyen, cepTelNo: cepTelMusteri };
    const form = { firmaAdi: row.cariunvan, _key_shy_servisformu: row._key };
    // The action is built here and run at once, because its parameters depend on the recipient
    // just picked; a ready-made menu entry gets them from the row alone.
    screenAction('Sms1001', 'SMS Gönder', () => ({ ...recipient, ...form })).run(row, list);
  },
};

/**
 * Short names for the colours, so that the cells of the row design below stay readable.
 */
const {
  LISTTEMPLATEDETAILRIGHTTEXT: CODE,
  LISTTEMPLATEHEADERTEXT: DARK,
  LISTGRAYDARK: GRAY,
  LISTTEMPLATECELLINFOMIN: STATE,
  TEXTINFO,
  NUVLOGOYELLOW,
  NUVLOGOPURPLE,
} = colors;

export const Shy1000 = defineList<ServiceRow>({
  code: 'Shy1000',
  title: 'Servis Formu Listesi',
  method: 'shy_servisformu_listele',
  rights: standardRights('shy.shy1000'),
  // `finishSigning` is started but not awaited, so `load` is done at once and the list doesn't
  // wait for signatures.
  load: async () => {
    void finishSigning(appServices, askSignature);
  },
  options: [state, department],
  searchFields: ['faturano', 'fisno', 'carikartkodu', 'cariunvan'],
  scan: {
    // A scanned code is looked up as a serial number, a field that isn't among `searchFields`.
    interpretCode: code => createSearchPart(code, ['serinumarasi'], {}),
    notFoundText: 'Barkod bulunamadı !',
  },
  row: {
    nameField: 'fisno',
    footer: Unsaved,
    valueTexts: { adresadi: { [MAIN]: '' } },
    design: rowDesign(
      [
        `fisno ${CODE} 16 left 1`,
        `"Seri No:"+serinumarasi ${GRAY} 12 center 2`,
        `durum_txt ${STATE} 12 right 1`,
      ],
      [
        `cariunvan+"·"+adresadi ${DARK} 14 left 2`,
        `"Garanti:"+garantikapsamindaack ${GRAY} 12 center 1`,
        `oncelik_txt ${TEXTINFO} 12 right 1`,
      ],
      [
        `formtipi ${DARK} 14 left 2`,
        `surecack ${NUVLOGOYELLOW} 11 center 2`,
        `giristarihi ${GRAY} 11 right 1`,
      ],
      [
        `departmanadi ${NUVLOGOPURPLE} 12 left 2`,
        `ilgilikullanicilar ${GRAY} 10 center 2`,
        `nettutar ${DARK} 10 bold right 1 para`,
      ],
    ),
  },
  record: recordForms.serviceForm,
  rowMenu: [
    removeAction,
    copyAction,
    viewAction,
    { ...moveOn, rowState: 'listed' },
    choosing('onceliklendir', 'Önceliklendir', 'oncelik', () => servicePriorities),
    choosing(
      'kullaniciye_yonlendir',
      'Kullanıcıya Yönlendir',
      'ilgilikullanicikeys',
      () =>
        ensureUserList()?.map((user): Choice => [keyText(user._key), user.gercekadi || user.kullaniciadi]),
      key => [keyNumber(key)],
    ),
    choosing('departmana_yonlendir', 'Departmana Yönlendir', '_key_sis_departman', departments, keyNumber),
    changing('zaman_islem_kaydi_gir', 'Zaman-İşlem Kaydı Gir', async row => {
      // If the user enters no work, `work` is undefined and is returned as it is, which tells
      // `changing` to leave the list alone.
      const work = await enterWork(row);
      return work && recordWork(appServices, row, work);
    }),
    confirming(
      'garanti_kapsaminda',
      UNDER_WARRANTY,
      'fiş nolu formu Garanti Kapsamında yapmak istiyor musunuz?',
      async row => {
        // Reads the mark with `isYes` instead of comparing it with the 't' that is sent.
        const isIn = (now: ServiceRow) => isYes(now.garantikapsaminda);
        return (await updateForm(appServices, row, { garantikapsaminda: 't' }, isIn)).state === 'stored';
      },
      describeEndedWarranty,
    ),
    signatures,
    { ...photosAction('shy_servisformu', 'Resim Ekle'), key: 'resim_ekle', right: 'change' },
    {
      ...confirming('takip_et', 'Takip Et', 'fiş nolu formu Takip Etmek istiyor musunuz?', row =>
        follow(appServices, row),
      ),
      rowState: 'listed',
    },
    newTaskAction(belonging),
    tasksAction(belonging, 'bagli_gorevler'),
    screenAction('Gts2001', 'Görüşme Notu Ekle', row => ({ mod: 'New', parameters: belonging(row) }), {
      key: 'gorusmenotu',
      right: 'gts.gts2000.02',
    }),
    screenAction(
      'Gts2000',
      'Bağlı Görüşme Notları',
      row => ({
        filterScreenParameter: [{ field: '_key_shy_servisformu', operator: '=', value: row._key }],
        newParameters: belonging(row),
      }),
      { key: 'bagli_gorusmenotlari', right: 'gts.gts2000.00' },
    ),
    filesAction('shy_servisformu'),
    designAction,
    sms,
  ],
  reports: [
    recordReportAction('shy1000a', 'Servise Giriş Formu', true),
    recordReportAction('shy1000b', 'Servisten Çıkış Formu', true),
    recordReportAction('shy1100a', 'Cari Servis Ekstresi', true, {
      field: 'carikartkodu',
      key: '_key_scf_carikart',
    }),
    reportAction('shy1100b', 'Seri-Lot Ekstresi', row => ({
      mailToParams: { getirWsKey: row._key_scf_carikart, getirWsName: 'scf_carikart_getir' },
      numarasi: { _key: row._key_scf_serilot, numarasi: row.serinumarasi },
    })),
  ],
  remove: {
    method: 'shy_servisformu_sil',
    entityName: 'Servis Formu',
    // Says how much recorded work the form contains, such as 'Yapılan işlem: 3'. Undefined both if
    // there is none and if it couldn't be read.
    describeContents: async row => {
      const work = await workIn(appServices, row);
      return work?.length ? `${translate._('Yapılan işlem')}: ${work.length}` : undefined;
    },
  },
});
