import { ensureUserList } from '@/core/backgroundData';
import { colors } from '@/core/colors';
import { data } from '@/core/data';
import { isYes } from '@/core/flags';
import { hasKey, type Key, keyNumber, keyText, sameKey } from '@/core/keys';
import { servicePriorities } from '@/core/methods';
import type { ProblemSolutionTypeRow, ServiceFormRow } from '@/core/records/service';
import type { DepartmentRow } from '@/core/records/system';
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
import {
  describeCustomer,
  describeEndedWarranty,
  fetchRow,
  LIST_METHOD,
  MAIN_ADDRESS_NAME,
  UNDER_WARRANTY,
} from '../serviceFormRow';
import { closesForm, fetchSteps } from '../serviceSteps';
import { fetchSignatures } from '../signature';
import { finishPendingSignatures } from '../signSavedForms';
import { DraftNotice } from './DraftNotice';
import {
  addWork,
  changeStep,
  ensureNotClosed,
  fetchWorkLines,
  followForm,
  type NamedWork,
  showFormNotFound,
  updateListedValues,
} from './formChanges';
import { openSignaturesDialog } from './SignaturesDialog';
import { openWorkDialog, type SolutionChoice } from './WorkDialog';

/** Asks the server for key and name of each department. [] if there are none, or the server doesn't answer. */
async function fetchDepartmentChoices(): Promise<Choice[]> {
  const rows = await fetchRows<DepartmentRow>('sis_departman_listele');
  return (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
}

/** Users without a department see the forms of all. */
const seesOnlyOwnDepartment = (list: ListContext): boolean =>
  !list.hasRight('shy.shy1000.06') && hasKey(data.ontanimli__key_sis_departman);

const departmentOption: ListOption = {
  key: '_key_sis_departman',
  title: 'Departman',
  limitsAccess: true,
  isLocked: seesOnlyOwnDepartment,
  fetchChoices: async list => {
    const choices = await fetchDepartmentChoices();
    return seesOnlyOwnDepartment(list) || !choices.length ? choices : [[NO_RESTRICTION, '...'], ...choices];
  },
  initialValue: () => keyText(data.ontanimli__key_sis_departman) || NO_RESTRICTION,
};

const stateOption: ListOption = {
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
 * Creates a menu entry that changes a form. If the row says that the form is closed, the entry only tells the user so.
 * Afterwards the list is reloaded, also if the change has failed, because a colleague may have changed the form.
 * @param run asks the user, sends the change and shows the result. Returns undefined if the user has left without a
 * change: only then the list isn't reloaded
 */
const changeAction = (
  key: string,
  text: string,
  run: (row: ServiceFormRow, list: ListContext) => Promise<boolean | undefined>,
): ListAction<ServiceFormRow> => ({
  key,
  text,
  right: 'change',
  run: async (row, list) => {
    if (ensureNotClosed(appServices, row) && (await run(row, list)) !== undefined) list.reload();
  },
});

/** Returns a dialog's translated title with the form's customer: "Demir Ltd. · Çarşı: Süreç Değiştir". */
const titleWithCustomer = (row: ServiceFormRow, text: string): string =>
  `${describeCustomer(row)}: ${translate._(text)}`;

/**
 * Creates a `changeAction` with which the user picks a new value for one field of a form. The value is sent at once,
 * without another question, and the user is told the result. Does nothing if `fetchChoices` returns undefined.
 * @param toServerValue converts the picked key to what the server takes; if not given, the key is sent
 */
const chooseValueAction = (
  key: string,
  text: string,
  field: 'oncelik' | 'ilgilikullanicikeys' | '_key_sis_departman',
  fetchChoices: () => Choice[] | undefined | Promise<Choice[]>,
  toServerValue: (chosen: string) => unknown = chosen => chosen,
): ListAction<ServiceFormRow> =>
  changeAction(key, text, async row => {
    const choices = await waitWithProgress(text, Promise.resolve(fetchChoices()));
    const title = titleWithCustomer(row, text);
    const chosen = choices && (await pickOption({ title, options: choices, value: keyText(row[field]) }));
    if (chosen === undefined) return undefined;
    const isApplied = (currentRow: ServiceFormRow) => sameKey(currentRow[field], chosen);
    return (
      (await updateListedValues(appServices, row, { [field]: toServerValue(String(chosen)) }, isApplied))
        .state === 'stored'
    );
  });

/** Asks the user about a change of a form. `question` stands after its number, `objection` is a line before that. */
const confirmChange = async (row: ServiceFormRow, question: string, objection?: string): Promise<boolean> => {
  const text = [describeCustomer(row), objection, `<<${row.fisno}>> ${translate._(question)}`];
  const lines = text.filter(Boolean).join('\n');
  return (await appServices.askUser('Uyarı!', lines, ['Evet', 'Hayır'], 'Warning')) === 'Evet';
};

/**
 * Creates a `changeAction` that changes a form after the user has agreed.
 * @param question stands after the form's number
 * @param run sends the change and shows the result. Returns whether it is stored
 * @param describeObjection returns what speaks against the change, as a line of the question: the user can still agree
 */
const confirmedAction = (
  key: string,
  text: string,
  question: string,
  run: (row: ServiceFormRow) => Promise<boolean>,
  describeObjection: (row: ServiceFormRow) => string | undefined = () => undefined,
): ListAction<ServiceFormRow> =>
  changeAction(key, text, async row =>
    (await confirmChange(row, question, describeObjection(row))) ? run(row) : undefined,
  );

/**
 * Asks the user for the work done on a form: a solution from the server's list, with its name, and the time. Undefined
 * also if that list can't be read.
 */
async function askForWork(row: ServiceFormRow): Promise<NamedWork | undefined> {
  const filters = [{ field: 'turu', operator: '=', value: 'C' }];
  const fetching = fetchRows<ProblemSolutionTypeRow>('shy_soruncozumturu_listele', {
    filters,
    limit: 0,
    offset: 0,
  });
  const rows = await waitWithProgress('Yapılan İşlem', fetching);
  if (!rows) return undefined;
  const solutions = rows.map((one): SolutionChoice => [keyText(one._key), one.aciklama]);
  const about = [row.fisno, row.formtipi, row.surecack, describeCustomer(row)].join(' - ');
  const work = await openWorkDialog({ about, solutions });
  return work && { ...work, text: solutions.find(([key]) => key === work.solution)?.[1] ?? '' };
}

/**
 * The entry with which the user chooses another step of the form's type, and moves the form there: see `changeStep`.
 * Asks before a step that closes the form.
 */
const changeStepAction = changeAction('surec_degistir', 'Süreç Değiştir', async listedRow => {
  // The customer signs for the form's present total, which may have changed since the list was read.
  const fetching = Promise.all([
    fetchRow(appServices, listedRow._key),
    fetchSteps(appServices, listedRow._key_shy_servisformu_tipi),
  ]);
  const [row, steps] = (await waitWithProgress('Süreç Değiştir', fetching)) ?? [];
  if (row === null) showFormNotFound(appServices, listedRow);
  if (!row || !steps) return row === null || undefined;
  const otherSteps = steps.filter(one => !sameKey(one._key, row._key_shy_servisformu_tipi_sureci));
  const options = otherSteps.map((one): Choice => [keyText(one._key), one.aciklama]);
  const key = await pickOption({ title: titleWithCustomer(row, 'Süreç Değiştir'), options });
  const step = otherSteps.find(one => keyText(one._key) === key);
  const question = 'fiş nolu formu kapatmak istiyor musunuz? Kapanan form değiştirilemez.';
  if (!step || (closesForm(step) && !(await confirmChange(row, question)))) return undefined;
  return changeStep(appServices, row, step, {
    askForSignature: askSignature,
    askForWork: () => askForWork(row),
  });
});

/** The entry that shows a form's signatures, or a message that there are none. */
const signaturesAction: ListAction<ServiceFormRow> = {
  key: 'image_manager',
  text: 'İmza',
  async run(row) {
    const fetching = Promise.all([fetchSignatures(appServices, row._key), fetchSteps(appServices)]);
    const [signatures, steps] = (await waitWithProgress('İmza', fetching)) ?? [];
    if (signatures?.length) void openSignaturesDialog(signatures, steps ?? []);
    else if (signatures) appServices.showMessage(`${row.fisno} numaralı servis formunda imza yok.`, 'Info');
  },
};

/** Returns the form's customer as the value of a lookup field: key, name and code. */
const accountValue = ({ _key_scf_carikart, cariunvan, carikartkodu }: ServiceFormRow) => ({
  _key: _key_scf_carikart,
  unvan: cariunvan,
  carikartkodu,
});
/** Returns the form as the value of a lookup field: key and number. */
const formValue = ({ _key, fisno }: ServiceFormRow) => ({ _key, fisno });
/**
 * Returns the values with which a new task or note about a form begins: the form, and its customer under both names
 * that these records have for him.
 */
const valuesForLinkedRecord = (row: ServiceFormRow) => ({
  _key_shy_servisformu: formValue(row),
  _key_scf_carikart: accountValue(row),
  carikartkodu: accountValue(row),
});

/** Returns the user with this key. Undefined also if the list of users hasn't been read. */
const findUser = (key: Key | undefined) => data.kullaniciList.find(user => sameKey(user._key, key));

/**
 * The entry that lets the user choose between the customer and the first user in charge of the form, and opens a text
 * message to him.
 */
const smsAction: ListAction<ServiceFormRow> = {
  key: 'sms_gonder',
  text: 'SMS Gönder',
  screen: 'Sms1001',
  async run(row, list) {
    const cepTelMusteri = String(row.ceptel ?? '');
    const cepTelTeknisyen = String(
      findUser(String(row.ilgilikullanicikeys ?? '').split(',')[0])?.ceptel ?? '',
    );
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
    screenAction('Sms1001', 'SMS Gönder', () => ({ ...recipient, ...form })).run(row, list);
  },
};

const {
  LISTTEMPLATEDETAILRIGHTTEXT: CODE,
  LISTTEMPLATEHEADERTEXT: DARK,
  LISTGRAYDARK: GRAY,
  LISTTEMPLATECELLINFOMIN: STATE,
  TEXTINFO,
  NUVLOGOYELLOW,
  NUVLOGOPURPLE,
} = colors;

/** Users find service forms here, print them, move them to their next step, and have them signed. */
export const ServiceFormList = defineList<ServiceFormRow>({
  code: 'Shy1000',
  title: 'Servis Formu Listesi',
  method: LIST_METHOD,
  rights: standardRights('shy.shy1000'),
  load: async () => {
    void finishPendingSignatures(appServices, askSignature);
  },
  options: [stateOption, departmentOption],
  searchFields: ['faturano', 'fisno', 'carikartkodu', 'cariunvan'],
  scan: {
    interpretCode: code => createSearchPart(code, ['serinumarasi'], {}),
    notFoundText: 'Barkod bulunamadı !',
  },
  row: {
    nameField: 'fisno',
    footer: DraftNotice,
    valueTexts: { adresadi: { [MAIN_ADDRESS_NAME]: '' } },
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
    { ...changeStepAction, rowState: 'listed' },
    chooseValueAction('onceliklendir', 'Önceliklendir', 'oncelik', () => servicePriorities),
    chooseValueAction(
      'kullaniciye_yonlendir',
      'Kullanıcıya Yönlendir',
      'ilgilikullanicikeys',
      () =>
        ensureUserList()?.map((user): Choice => [keyText(user._key), user.gercekadi || user.kullaniciadi]),
      key => [keyNumber(key)],
    ),
    chooseValueAction(
      'departmana_yonlendir',
      'Departmana Yönlendir',
      '_key_sis_departman',
      fetchDepartmentChoices,
      keyNumber,
    ),
    changeAction('zaman_islem_kaydi_gir', 'Zaman-İşlem Kaydı Gir', async row => {
      const work = await askForWork(row);
      return work && addWork(appServices, row, work);
    }),
    confirmedAction(
      'garanti_kapsaminda',
      UNDER_WARRANTY,
      'fiş nolu formu Garanti Kapsamında yapmak istiyor musunuz?',
      async row => {
        const isApplied = (currentRow: ServiceFormRow) => isYes(currentRow.garantikapsaminda);
        return (
          (await updateListedValues(appServices, row, { garantikapsaminda: 't' }, isApplied)).state ===
          'stored'
        );
      },
      describeEndedWarranty,
    ),
    signaturesAction,
    { ...photosAction('shy_servisformu', 'Resim Ekle'), key: 'resim_ekle', right: 'change' },
    {
      ...confirmedAction('takip_et', 'Takip Et', 'fiş nolu formu Takip Etmek istiyor musunuz?', row =>
        followForm(appServices, row),
      ),
      rowState: 'listed',
    },
    newTaskAction(valuesForLinkedRecord),
    tasksAction(valuesForLinkedRecord, 'bagli_gorevler'),
    screenAction(
      'Gts2001',
      'Görüşme Notu Ekle',
      row => ({ mod: 'New', parameters: valuesForLinkedRecord(row) }),
      {
        key: 'gorusmenotu',
        right: 'gts.gts2000.02',
      },
    ),
    screenAction(
      'Gts2000',
      'Bağlı Görüşme Notları',
      row => ({
        filterScreenParameter: [{ field: '_key_shy_servisformu', operator: '=', value: row._key }],
        newParameters: valuesForLinkedRecord(row),
      }),
      { key: 'bagli_gorusmenotlari', right: 'gts.gts2000.00' },
    ),
    filesAction('shy_servisformu'),
    designAction,
    smsAction,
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
    describeContents: async row => {
      const work = await fetchWorkLines(appServices, row);
      return work?.length ? `${translate._('Yapılan işlem')}: ${work.length}` : undefined;
    },
  },
});
