import { saveInTest } from '@/framework/form/testing';
import { recordConfirmationTexts } from '@/framework/question/testing';
import { createDemoCompany } from '../../../demo-server/testing.ts';
import { StopSaleForm } from './stopSales';

test('whoever enters a sales stop reads before the save whether it stops anything', async () => {
  const { findRow, callServer: server } = createDemoCompany();
  const agency = findRow('ote_acente', 'kodu', 'GOK');
  const days = { konaklamabaslangic: '2026-12-28', konaklamabitis: '2027-01-03' };
  const facts = async (edits: object) => {
    const { open } = await saveInTest(StopSaleForm.def, { mod: 'New' }, { server }, edits);
    return recordConfirmationTexts(open);
  };
  const stop = { _key_ote_acenta: agency, ...days };
  expect(await facts(stop)).toEqual(['Gökserpin Turizm', 'İşlem: Devam Et', '28.12.2026', '03.01.2027']);
  expect(await facts({ ...stop, islem: 'S' })).toContain('İşlem: İşlemi Durdur');
});
