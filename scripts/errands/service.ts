import { sameKey } from '@/core/keys';
import type { MaterialLineScreen } from '@/service/form/MaterialLineScreen';
import { OpenServiceForm } from '@/service/form/openServiceForm';
import {
  addActions,
  day,
  errand,
  fetchResult,
  goToNextDay,
  loadList,
  loadNewest,
  type PropsOf,
  pressMenuEntry,
  type Row,
  takeOpened,
} from './app';
import {
  chooseAccount,
  editItem,
  enterValues,
  openRecord,
  type RecordScreen,
  saveRecord,
  scanProduct,
  waitUntilIdle,
} from './records';

type ServiceScreen = RecordScreen<OpenServiceForm>;
const TYPE = '_key_shy_servisformu_tipi';
const STEP = '_key_shy_servisformu_tipi_sureci';
const openService = (props: Row) => openRecord('Shy1001', props, OpenServiceForm);

async function openNew(type = 1): Promise<ServiceScreen> {
  const [model] = await loadList('Shy1000');
  await addActions(model, model.context)[0]!.run(undefined, model.context);
  const screen = await openService(takeOpened('Shy1001')!);
  await enterValues(screen, { [TYPE]: fetchResult('shy_servisformu_tipi_listele')[type] });
  await chooseAccount(screen, '120.003');
  await enterValues(screen, { ilgilikisi: 'Ayşe' });
  return screen;
}
async function addLine(screen: ServiceScreen, tag: string, values: Row) {
  const form = screen.model.form!;
  form.lineList(tag).add({ values, names: Object.keys(values) });
  form.markAsChanged(tag);
  await waitUntilIdle(screen);
}
async function saveWithContents(screen: ServiceScreen) {
  await addLine(screen, 'm_sorunlar', { aciklama: 'Ses yapıyor' });
  await scanProduct(screen, 'KRT-001', '2');
  await saveRecord(screen);
}

const entrySteps: Record<string, (screen: ServiceScreen) => unknown> = {
  'without more': () => {},
  'came in yesterday': screen => enterValues(screen, { giristarihi: day(-1), girissaati: '08:15' }),
  'came in last year': screen => enterValues(screen, { giristarihi: day(-365) }),
  'comes in tomorrow': screen => enterValues(screen, { giristarihi: day(1) }),
  'in another branch': screen =>
    enterValues(screen, { _key_sis_sube: fetchResult('sis_sube_listele')[1]._key }),
  'number and notes typed': screen => enterValues(screen, { fisno: 'S-77', aciklama: 'Acele', note: 'Not' }),
  'saved tomorrow': goToNextDay,
};
for (const [how, does] of Object.entries(entrySteps))
  errand(`new, ${how}: service form`, async () => {
    const screen = await openNew();
    await does(screen);
    await saveWithContents(screen);
  });
for (const type of [0, 2])
  errand(`new, type ${type + 1}: service form`, async () => saveWithContents(await openNew(type)));

const changeSteps: Record<string, (screen: ServiceScreen) => unknown> = {
  'more material': screen => scanProduct(screen, 'KRT-004', '5'),
  'a quantity'(screen) {
    const { model } = screen;
    const line = { service: model, id: model.session.state.lineIds[0] } satisfies PropsOf<
      typeof MaterialLineScreen
    >;
    return editItem(screen, 'Shy1001MalzemeHizmet', line, { miktar: '9' });
  },
  'work done': screen =>
    addLine(screen, 'm_yapilanislemler', { aciklama: 'Değişti', harcananzaman: '2', harcananzamanturu: 'S' }),
  'a note': screen => enterValues(screen, { aciklama: 'Bekliyor' }),
  'the customer': screen => chooseAccount(screen, '120.004'),
  'the date': screen => enterValues(screen, { giristarihi: day(-5) }),
};
for (const step of [1, 2, 3, 4])
  changeSteps[`step ${step}`] = screen => {
    const { steps: allSteps, form } = screen.model;
    const steps = allSteps.filter((one: Row) => sameKey(one[TYPE], form!.values[TYPE]));
    return steps[step] && enterValues(screen, { [STEP]: steps[step]._key });
  };
for (const how of ['changed', 'copied'])
  for (const [what, change] of Object.entries(changeSteps))
    if (how === 'changed' || /material|date/.test(what))
      errand(`next day ${how}, ${what}: service form`, async () => {
        await saveWithContents(await openNew());
        await goToNextDay();
        const found = await loadNewest('Shy1000');
        if (how === 'copied') await pressMenuEntry(found, 'kopyala');
        else found.model.context.openRecord('Modify', found.row);
        const screen = await openService(takeOpened('Shy1001')!);
        await change(screen);
        await saveRecord(screen);
      });
