/** What the releases have left of forms, visits and messages. `testReleases` tells how it works. */
import { visitOutbox } from '@/accounts/routes/visitOutbox';
import { createConversation, sendAllUnsent } from '@/chat/conversation';
import { textDrafts as halfMessage } from '@/chat/unsent';
import { chat } from '@/core/chat';
import { data } from '@/core/data';
import { TaskForm } from '@/crm/tasks/taskForm';
import { OpenDocument } from '@/documents/form/openDocument';
import type { AppServices } from '@/framework/appServices';
import {
  call,
  demoCompany,
  goOffline,
  type ReleaseCase,
  testReleases,
} from '@/framework/drafts/testReleases';
import { OpenForm } from '@/framework/form/openForm';
import { createTestServices } from '@/framework/form/testing';
import type { Values } from '@/framework/form/types';
import { OpenServiceForm } from '@/service/form/openServiceForm';
import { BrandForm } from '@/stock/brands/brandForm';

// A killed app holds no locks. Here it lives on, so nothing may be locked.
jest.mock('@/platform/nameLocks', () => ({ nameLocks: { tryLock: async () => true, unlock: () => {} } }));

async function opened<T extends OpenDocument | OpenServiceForm | OpenForm>(make: (app: AppServices) => T) {
  const app = createTestServices();
  const record = make({ ...app, callServer: call });
  await record.load();
  const kept = (): Promise<void> =>
    ((record instanceof OpenForm ? record : record.draftWriter) as any).draft.waitUntilWritten();
  return { record, form: record.form!, asked: app.questionTexts, kept };
}
const customer = () => demoCompany.findRow('scf_carikart', 'carikartkodu', '120.003');
const invoice = (props: object) =>
  opened(app => {
    const parameters = { sifType: 'FAT', sifTur: '3' };
    return new OpenDocument({ componentId: 'x', parameters, ...props }, () => ({}), app, call);
  });
const stored = () => invoice({ mod: 'Modify', data: demoCompany.findRow('scf_fatura', 'fisno', 'FT000060') });
const newForm = ({ def }: typeof TaskForm) => opened(app => new OpenForm(def, { mod: 'New' }, app, () => {}));
const sign = jest.fn(async () => 'iVBORw0KGgo=');
const service = () => {
  const data = demoCompany.findRow('shy_servisformu', 'fisno', 'SRV000010');
  const props = { componentId: 'x', mod: 'Modify' as const, data };
  return opened(app => new OpenServiceForm(props, () => ({}), app, call, sign));
};
const amounts = (lines: readonly Values[]) => lines.map(({ miktar }) => Number(miktar));
const BRAND = { kod: 'YNT', marka: 'Yanıtsız' };
const visit = (note: string) => {
  const at = { latitude: 0, longitude: 0 };
  return { _key_dag_rota: '1', _key_scf_carikart: customer()._key, islemturu: '3', ...at, note };
};
const colleague = () => demoCompany.findRow('sis_kullanici', 'kullaniciadi', 'satis')._key;

const things: ReleaseCase[] = [
  [
    'a new invoice',
    async () => {
      const { record, form, kept } = await invoice({ mod: 'New' });
      form.setAsUser('_key_scf_carikart', customer(), customer());
      for (const no of ['2000042000011', '2000042000042'])
        record.scanQueue.add('multi_barcode', { no, miktar: '2' });
      await record.scanQueue.waitUntilSent();
      form.setWhileTyping('aciklama1', 'Öğleden son');
      await kept();
    },
    async () => {
      const { record, form, asked } = await invoice({ mod: 'New' });
      return [...asked, form.values.aciklama1, amounts(record.session.lines)];
    },
    [expect.stringContaining('Dağserpen Turizm İşletmeleri A.Ş.\n2 kalem'), 'Öğleden son', [2, 2]],
  ],
  [
    'a stored invoice that was changed',
    async () => {
      const { record, kept } = await stored();
      await record.session.changeLine(record.session.state.lineIds[0]!, 'miktar', '7');
      await kept();
    },
    async () => {
      const { record, asked } = await stored();
      return [...asked, amounts(record.session.lines)];
    },
    // Nobody else has changed the invoice, so only the draft is asked about.
    [expect.stringContaining('Kavakönlü'), [7, 4, 5]],
  ],
  [
    'a form with a line',
    async () => {
      const { form, kept } = await newForm(TaskForm);
      form.setAsUser('_key_scf_carikart', customer(), customer());
      form.lineList('m_notlar').add({ values: { konu: 'Fiyat' }, names: ['konu'] });
      form.markAsChanged('m_notlar');
      form.setWhileTyping('aciklama', 'Teklifi gö');
      await kept();
    },
    async () => {
      const { form, asked } = await newForm(TaskForm);
      return [...asked, form.values.aciklama, form.lines('m_notlar')];
    },
    [expect.stringContaining('Dağserpen'), 'Teklifi gö', [{ konu: 'Fiyat' }]],
  ],
  [
    'a save without an answer',
    async () => {
      const { record, form } = await newForm(BrandForm);
      for (const [name, text] of Object.entries(BRAND)) form.setAsUser(name, text);
      demoCompany.addFault({ kind: 'silent', method: 'scf_marka_ekle' });
      await record.save();
    },
    async () => {
      demoCompany.callServer('scf_marka_ekle', { kart: BRAND });
      return (await newForm(BrandForm)).asked;
    },
    [expect.stringMatching(/^Yanıt gelmemişti, ama kayıt yapılmış:\nYNT/)],
  ],
  [
    'a service form with its signature',
    async () => {
      const { record, form, kept } = await service();
      const step = record.steps.find(({ aciklama }) => aciklama === 'Müşteriye Teslim')!;
      form.setAsUser('_key_shy_servisformu_tipi_sureci', step._key);
      form.setAsUser('ilgilikisi', 'Ayşe');
      await form.waitForRules();
      goOffline();
      await record.save();
      await kept();
    },
    async () => {
      sign.mockClear();
      const { record } = await service();
      await record.save();
      const signatures: Values[] = demoCompany.fetchResult('shy_servisformu_imza_listele', { limit: 100 });
      const { ilgilikisi } = demoCompany.findRow('shy_servisformu', 'fisno', 'SRV000010');
      return [ilgilikisi, signatures.map(one => one.data), sign.mock.calls];
    },
    ['Ayşe', ['iVBORw0KGgo='], []],
  ],
  [
    'visits, the first one without an answer',
    async () => {
      demoCompany.addFault({ kind: 'silent', method: 'dag_rota_ziyaret_ekle' });
      await visitOutbox.add(visit('Kapalıydı'));
      goOffline();
      await visitOutbox.add(visit('Yarın gelin'));
    },
    async () => {
      const when = { tarih: '2026-12-15', saat: '08:00:10', _key_sis_kullanici: data.kullaniciKey };
      demoCompany.callServer('dag_rota_ziyaret_ekle', { kart: { ...visit('Kapalıydı'), ...when } });
      await visitOutbox.send();
      const visits: Values[] = demoCompany.fetchResult('dag_rota_ziyaret_listele', { limit: 3 });
      return visits.map(({ note }) => note);
    },
    ['Yarın gelin', 'Kapalıydı', ''],
  ],
  [
    'a message, and half a one',
    async () => {
      goOffline();
      const to = colleague();
      const of = {
        selfKey: data.kullaniciKey!,
        selfName: 'demo',
        aliciKey: to,
        convoKey: to,
        channelName: 'satis',
      };
      void createConversation(of).send({ text: 'Yoldayım' });
      await halfMessage.write(chat.conversationId(to, false), 'Birazdan ge');
    },
    async () => {
      const id = chat.conversationId(colleague(), false);
      const newest = () => chat.messagesOf(id)[0];
      await sendAllUnsent();
      await chat.state.until(() => !!newest()?.own);
      return [newest()!.text, await halfMessage.read(id)];
    },
    ['Yoldayım', 'Birazdan ge'],
  ],
];

testReleases(things);
