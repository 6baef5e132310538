import { lineTitle } from './lineTitle';

test.each([
  ['adresler', 'Adres'],
  ['Yapılan İşlemler', 'Yapılan İşlem'],
  ['İş Emirleri', 'İş Emri'],
  ['Operatör Hareketleri', 'Operatör Hareketi'],
  ['Banka Hesapları', 'Banka Hesabı'],
  ['Stok Bilgileri', 'Stok Bilgisi'],
  ['Masraf Dağılımı', 'Masraf Dağılımı'],
])('a line of "%s" is "%s"', (tab, line) => expect(lineTitle(tab)).toBe(line));
