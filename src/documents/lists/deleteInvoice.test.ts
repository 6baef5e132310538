import { createTestServices } from '@/framework/form/testing';
import { deleteInvoice } from './deleteInvoice';

test.each<[notes: string, invoice: string, sent: object[]]>([
  ['Sil', 'Sil', [{ key: 7, params: { deleteIrsaliyeler: true } }]],
  ['İrsaliyeler Kalsın', 'Sil', [{ key: 7, params: { deleteIrsaliyeler: false } }]],
  ['Sil', 'Vazgeç', []],
  ['Vazgeç', 'Sil', []],
])('an invoice is removed: its dispatch notes %s, itself %s', async (notes, invoice, sent) => {
  const app = createTestServices({
    answers: { 'Bağlı İrsaliyeler Silinecek!': notes, 'Fatura Silinecek!': invoice },
  });
  const sendRowChange = jest.fn();
  await deleteInvoice({ _key: 7, belgeno2: 'YLD1' }, { sendRowChange, describeRow: () => '' }, app);
  expect(sendRowChange.mock.calls.map(([, , args]) => args)).toEqual(sent);
});
