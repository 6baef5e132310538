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
import {
  describeCustomer,
  describeEndedWarranty,
  fetchRow,
  MAIN_ADDRESS_NAME,
  type ServiceFormRow,
  UNDER_WARRANTY,
} from '@/service/serviceFormRow';
import { fetchSteps } from '@/service/serviceSteps';
import { fetchSignatures, finishPendingSignatures } from '@/service/signature';
import { pickOption } from '@/ui/dialogs/dialogs';
import { waitWithProgress } from '@/ui/dialogs/waitWithProgress';
import { askSignature } from '@/ui/signature/askSignature';
import { DraftNotice } from './DraftNotice';
import {
  addWork,
  changeStep,
  fetchWorkLines,
  followForm,
  refuseIfClosed,
  updateListedValues,
} from './formChanges';
import { showSignatures } from './SignaturesDialog';
import { openWorkDialog, type SolutionChoice, type WorkDone } from './WorkDialog';

async function fetchDepartmentChoices(): Promise<Choice[]> {
  const rows = await fetchRows('sis_departman_listele');
  return (rows ?? []).map((row): Choice => [keyText(row._key), row.aciklama]);
}

/** Whoever may see only their own department has it in every request. */
const seesOnlyOwnDepartment = (list: ListContext) =>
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
 * An entry that changes a form: a closed one says so before anything is asked. `run` answers undefined where the user
 * has chosen nothing. A change that is refused often meets a colleague's, so the list is read again then, too.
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
    if (!refuseIfClosed(appServices, row) && (await run(row, list)) !== undefined) list.reload();
  },
});

/** Who chooses for a form reads for whose: what he picks holds at once. */
const titleWithCustomer = (row: ServiceFormRow, text: string) =>
  `${describeCustomer(row)}: ${translate._(text)}`;

/** One value of a form, chosen from a list. */
const chooseValueAction = (
  key: string,
  text: string,
  field: string,
  fetchChoices: () => Choice[] | undefined | Promise<Choice[]>,
  toServerValue: (chosen: string) => unknown = chosen => chosen,
) =>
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

const confirmedAction = (
  key: string,
  text: string,
  question: string,
  run: (row: ServiceFormRow) => Promise<boolean>,
  describeObjection: (row: ServiceFormRow) => string | undefined = () => undefined,
) =>
  changeAction(key, text, async row => {
    const answer = await appServices.askUser(
      'Uyarı!',
      [describeCustomer(row), describeObjection(row), `<<${row.fisno}>> ${question}`]
        .filter(Boolean)
        .join('\n'),
      ['Evet', 'Hayır'],
      'Warning',
    );
    return answer === 'Evet' ? run(row) : undefined;
  });

async function askForWork(row: ServiceFormRow): Promise<(WorkDone & { text: string }) | undefined> {
  const filters = [{ field: 'turu', operator: '=', value: 'C' }];
  const fetching = fetchRows('shy_soruncozumturu_listele', { filters, limit: 0, offset: 0 });
  const rows = await waitWithProgress('Yapılan İşlem', fetching);
  if (!rows) return undefined;
  const solutions = rows.map((one): SolutionChoice => [keyText(one._key), one.aciklama]);
  const about = [row.fisno, row.formtipi, row.surecack, describeCustomer(row)].join(' - ');
  const work = await openWorkDialog({ about, solutions });
  return work && { ...work, text: solutions.find(([key]) => key === work.solution)?.[1] ?? '' };
}

const changeStepAction = changeAction('surec_degistir', 'Süreç Değiştir', async listedRow => {
  // The customer signs for the form as it is now, not as it was when the list was read.
  const fetching = Promise.all([
    fetchRow(appServices, listedRow._key),
    fetchSteps(appServices, listedRow._key_shy_servisformu_tipi),
  ]);
  const [row, steps] = (await waitWithProgress('Süreç Değiştir', fetching)) ?? [];
  if (row === null) appServices.showMessage(`${listedRow.fisno} numaralı servis formu bulunamadı.`);
  if (!row || !steps) return row === null || undefined;
  const otherSteps = steps.filter(one => !sameKey(one._key, row._key_shy_servisformu_tipi_sureci));
  const options = otherSteps.map((one): Choice => [keyText(one._key), one.aciklama]);
  const key = await pickOption({ title: titleWithCustomer(row, 'Süreç Değiştir'), options });
  const step = otherSteps.find(one => keyText(one._key) === key);
  return (
    step &&
    changeStep(appServices, row, step, { askForSignature: askSignature, askForWork: () => askForWork(row) })
  );
});

const signaturesAction: ListAction<ServiceFormRow> = {
  key: 'image_manager',
  text: 'İmza',
  async run(row) {
    const fetching = Promise.all([fetchSignatures(appServices, row._key), fetchSteps(appServices)]);
    const [signatures, steps] = (await waitWithProgress('İmza', fetching)) ?? [];
    if (signatures?.length) void showSignatures(signatures, steps ?? []);
    else if (signatures) appServices.showMessage(`${row.fisno} numaralı servis formunda imza yok.`, 'Info');
  },
};

const accountValue = ({ _key_scf_carikart, cariunvan, carikartkodu }: ServiceFormRow) => ({
  _key: _key_scf_carikart,
  unvan: cariunvan,
  carikartkodu,
});
const formValue = ({ _key, fisno }: ServiceFormRow) => ({ _key, fisno });
/** A new task or note about the form starts with it and its customer. */
const valuesForLinkedRecord = (row: ServiceFormRow) => ({
  _key_shy_servisformu: formValue(row),
  _key_scf_carikart: accountValue(row),
  carikartkodu: accountValue(row),
});

const findUser = (key: Key | undefined) => data.kullaniciList.find(user => sameKey(user._key, key));

/** To the customer, or to the colleague whose form it is. */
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

export const ServiceFormList = defineList<ServiceFormRow>({
  code: 'Shy1000',
  title: 'Servis Formu Listesi',
  method: 'shy_servisformu_listele',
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
