import { daysBetween } from '@/core/days';
import { defineForm } from '@/framework/form/define';
import { defineList } from '@/framework/list/define';
import { five, form } from '@/framework/list/entries';
import { grid } from '../grid';
import { currencyLooks, homeCurrency, inLira, openedStay, total, workingDay } from './money';
import { departure } from './nights';

const title = 'Sanal Oda Fişi';

/** What a stay pays by the day without a room of the house. */
export const Ote1080 = defineList({
  code: 'Ote1080',
  title: 'Sanal Oda Fişi Listesi',
  method: 'ote_sanalodafisi_listele',
  rights: five('ote.ote1080'),
  search: ['rezmisafiradi', 'aciklama', 'fisno'],
  row: {
    name: 'fisno',
    design: grid(
      ['rezodano+"-"+fisno', '', 'rezmisafiradi'],
      [],
      ['baslangictarihi+"/"+bitistarihi', '', 'toplamtutar+dovizadi+dovizkuru'],
    ),
  },
  record: form('Ote1081', title),
  remove: { method: 'ote_sanalodafisi_sil', entity: title },
});

const { rate, ...lira } = inLira('gunluktutar');

export const Ote1081 = defineForm({
  ...lira,
  code: 'Ote1081',
  title,
  template: ['ote1081', 'SHS'],
  api: 'ote_sanalodafisi',
  clears: ['fisno'],
  pages: total(title, 'ote_sanalodafisi'),
  first(f) {
    const { baslangictarihi, bitistarihi } = f.opener;
    const dates = baslangictarihi && bitistarihi && { baslangictarihi, bitistarihi };
    return { ...homeCurrency(f), ...openedStay(f), ...dates };
  },
  look: currencyLooks,
  rules: [
    workingDay,
    rate,
    {
      on: ['baslangictarihi', 'bitistarihi'],
      by: 'form',
      run({ v }) {
        const nights = daysBetween(v.baslangictarihi, v.bitistarihi);
        return nights === undefined ? undefined : { set: { geceleme: String(nights) } };
      },
    },
    {
      on: 'geceleme',
      run({ v }, _, { value }) {
        const bitistarihi = departure(v.baslangictarihi, value);
        return bitistarihi ? { set: { bitistarihi } } : undefined;
      },
    },
  ],
});
