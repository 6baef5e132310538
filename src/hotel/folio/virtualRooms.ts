import { amount, showNumber } from '@/core/numbers';
import { translate } from '@/core/translate';
import { defineForm } from '@/framework/form/define';
import type { Form } from '@/framework/form/types';
import { defineList } from '@/framework/list/define';
import { five, form } from '@/framework/list/entries';
import { currencyOf } from '@/framework/records/currencies';
import { grid } from '../grid';
import { currencyLooks, homeCurrency, inLira, openedStay, total } from './money';
import { nights, nightsBetween } from './nights';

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

const { rate, ties, ...lira } = inLira('gunluktutar');

/** The price of one day looks like that of all of them. */
function allDays({ v }: Form) {
  const days = Number(v.geceleme);
  const [one, all] = [1, days].map(count => {
    const sum = amount(v.gunluktutar).times(count).toFixed();
    return `${showNumber(sum, 2)} ${currencyOf('ote_sanalodafisi.gunluktutar', v)}`;
  });
  return days > 1 && `${days} ${translate._('gün')} × ${one} = ${all}`;
}

export const Ote1081 = defineForm({
  ...lira,
  code: 'Ote1081',
  lead: ['_key_ote_rezervasyonkarti', 'gunluktutar'],
  title,
  template: ['ote1081', 'SHS'],
  api: 'ote_sanalodafisi',
  clears: ['fisno'],
  pages: total('ote_sanalodafisi'),
  first(f) {
    const { baslangictarihi, bitistarihi } = f.opener;
    const geceleme = nightsBetween(baslangictarihi, bitistarihi);
    const stay = geceleme !== null && { baslangictarihi, bitistarihi, geceleme };
    return { ...homeCurrency(f), ...openedStay(f), ...stay };
  },
  look: currencyLooks,
  facts: [allDays],
  ties: [...ties, nights('baslangictarihi', 'bitistarihi')],
  rules: [
    rate,
    {
      // It began with the days of the stay that it was opened for: they go with it.
      on: '_key_ote_rezervasyonkarti',
      run(f, _, { row }) {
        const isTheirs = f.opener.baslangictarihi && !f.typed('baslangictarihi', 'bitistarihi', 'geceleme');
        const { gelistarihi: baslangictarihi = null, ayrilistarihi: bitistarihi = null } = row ?? {};
        return isTheirs ? { set: { baslangictarihi, bitistarihi } } : undefined;
      },
    },
  ],
});
