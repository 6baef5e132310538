import type { Row } from '@/core/keys';
import { navigation } from '@/core/navigation';
import { grantRights } from '@/core/testing';
import { webservice } from '@/core/webservice';
import { appServices } from '@/framework/appServices';
import { storage } from '@/platform/storage';
import { layers } from '@/ui/dialogs/layers';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { type DocumentProps, OpenDocument } from './openDocument';

/** Waits until the device has drafts, or none, and fails if that doesn't happen within 2 seconds. */
export async function waitForDrafts(any: boolean): Promise<void> {
  for (let turn = 0; turn < 100 && (await storage.keys()).length > 0 !== any; turn++)
    await new Promise(resolve => setTimeout(resolve, 20));
  expect((await storage.keys()).length > 0).toBe(any);
}

/** Waits until the device has stored all that was entered into a document. */
export const waitUntilStored = ({ draftWriter }: OpenDocument): Promise<void> =>
  draftWriter.draft!.waitUntilWritten();

/** The demo company. Each test file has its own. */
export const demoCompany = createDemoCompany();
/**
 * Opens a document in the demo company. The user answers "Tamam" to each question. `results`: other answers of the
 * server, by method.
 */
export async function openInCompany(props: Partial<DocumentProps>, results: Row = {}) {
  jest
    .spyOn(webservice, 'call')
    .mockImplementation(async (method, args) =>
      method in results
        ? { state: 'done', reply: { code: 200, result: results[method] } }
        : demoCompany.callServer(method, args),
    );
  jest.spyOn(navigation, 'pop').mockReturnValue();
  const ask = jest.spyOn(appServices, 'askUser').mockResolvedValue('Tamam');
  ask.mockClear();
  jest.spyOn(appServices, 'showMessage').mockReturnValue();
  const document = new OpenDocument({ componentId: 'a', ...props }, () => ({}));
  await document.load();
  return { document, ask };
}
afterEach(() => jest.restoreAllMocks());

/** Returns a stored order that can be changed, and `colleague`, which changes it on the server meanwhile. */
export function storedOrder() {
  grantRights();
  demoCompany.resetData();
  const data = demoCompany.findRow('scf_siparis', 'fisno', 'SP000002');
  const props = { mod: 'Modify', data, parameters: { sifType: 'SIP', sifTur: '2' } } as const;
  const colleague = (changes: [method: string, args: Row][]) => {
    const call = demoCompany.logInColleague();
    const opened: any = call('tsifm_getir', { key: data._key, ...props.parameters });
    const tsifm_key = opened.reply.result._key;
    for (const [method, args] of [...changes, ['tsifm_islem', { islem_tipi: 'tsifm_save' }] as const])
      call(method, { tsifm_key, ...args });
  };
  return { data, props, colleague };
}

/** Title of the question when a colleague has changed something meanwhile. */
export const CHANGED_MEANWHILE = 'Bu Arada Değişmiş';

/**
 * Opens a sale in the demo company with a product tracked by serials or lots. A tap on its line then chooses the list
 * of these. `list`: what has opened that list.
 */
export async function openTracked(productCode = 'OZL-SERI') {
  grantRights();
  const { document } = await openInCompany({ mod: 'New', parameters: { sifType: 'FAT', sifTur: '3' } });
  const { barkodu } = demoCompany.findRow('scf_stokkart', 'stokkartkodu', productCode);
  document.scanQueue.add('multi_barcode', { no: barkodu, miktar: '1' });
  await document.scanQueue.waitUntilSent();
  jest.spyOn(layers, 'add').mockImplementation(({ render }) => {
    const { entries, onChoose } = (render() as any).props;
    onChoose(entries.find(({ key }: Row) => /^(Seri|Lot)Listesi$/.test(key)));
    return 0;
  });
  return { document, list: jest.spyOn(navigation, 'openScreen').mockResolvedValue(undefined) };
}
