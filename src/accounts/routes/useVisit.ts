import { useRef, useState } from 'react';
import { Linking, Platform } from 'react-native';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key, keyText } from '@/core/keys';
import { type Observable, useObservable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { AccountCardAddress } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { locateDevice, type Point } from '@/platform/location';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { pointOf } from '../addresses/route';
import { addVisit, type NewVisit } from './calls';
import { nearness, placeOf, VISIT_END, VISIT_START, type VisitedCustomer } from './day';
import { outbox } from './outbox';
import { enterVisit } from './VisitEntry';

const NO_POSITION =
  'Ziyarete başlayabilmek için cihazınızın konum servislerinden, konum erişimine izin vermeniz gerekmekte';
const ENABLE = 'Konumu Etkinleştir';

async function askForPosition(): Promise<void> {
  const choices = Platform.OS === 'web' ? ['Kapat'] : [ENABLE, 'Kapat'];
  const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: NO_POSITION, choices });
  if (choice === ENABLE) await Linking.openSettings().catch(() => {});
}

function tooFar(limit: number, metres: number): Promise<unknown> {
  const wanted = `${translate._('Devam edebilmek için ziyaret edilecek cari adresinden')} ${limit} ${translate._('Metre mesafede olmalısınız')}`;
  const now = `${translate._('Cari adresi ile aranızdaki mesafe')} ${metres} ${translate._('Metre')}`;
  return showWarningDialog(`${wanted} \n\n (${now})`);
}

/** One visit: begun and ended by the server's yes, with a record of each thing that was done in it. */
export function useVisit(
  customer: VisitedCustomer,
  address: AccountCardAddress | undefined,
  started: Observable<boolean>,
  day: string | undefined,
) {
  const [busy, setBusy] = useState(false);
  // Screens that were opened from here report back later than this was drawn.
  const place = useRef(address);
  place.current = address;

  const account = customer._key_scf_carikart._key;
  const addressKey = customer._key_scf_carikart_adresleri._key;

  const recordOf = (kind: string, device: Point, key: Key = 0, note = ''): NewVisit => ({
    _key_dag_rota: customer._key_dag_rota,
    _key_islem: hasKey(key) ? BigInt(keyText(key)) : 0,
    _key_scf_carikart: account,
    _key_scf_carikart_adresleri: keyText(addressKey),
    islemturu: kind,
    note,
    ...device,
  });

  const whereNow = async () => placeOf(await locateDevice());

  /** Where the device is; undefined when a visit can't begin from there, and the user knows. */
  async function nearPlace(): Promise<Point | undefined> {
    const device = await whereNow();
    const limit = Number.parseInt(parameter('mob.mob.rotamesafesi'), 10);
    const there = place.current && pointOf(place.current);
    const near = nearness(limit, placeOf(there), device);
    if (near === 'unknown') await askForPosition();
    else if (typeof near === 'object') await tooFar(limit, near.metres);
    return near === 'near' ? device : undefined;
  }

  async function store(visit: NewVisit): Promise<string | undefined> {
    const answer = await addVisit(visit, day);
    if ('reason' in answer) return answer.reason;
    const done = visit.islemturu === VISIT_START ? 'ziyaret başladı' : 'ziyaret bitti';
    const { unvan } = customer._key_scf_carikart;
    infoPanel.updatePanel([unvan, translate._(done)].filter(Boolean).join(': '), 'Success');
  }

  async function during<T>(step: () => Promise<T>): Promise<T> {
    setBusy(true);
    try {
      return await step();
    } finally {
      setBusy(false);
    }
  }

  return {
    started: useObservable(started),
    busy,

    async start(): Promise<void> {
      const question = { type: 'Warning', title: 'Ziyaret', choices: ['Evet', 'Hayır'] } as const;
      if ((await askUser({ ...question, text: 'Ziyaret Başlatılsın Mı?' })) !== 'Evet') return;
      const device = await during(nearPlace);
      const visit = device && recordOf(VISIT_START, device);
      while (visit) {
        const reason = await during(() => store(visit));
        if (!reason) return started.set(true);
        const choices = ['Tekrar Dene', 'Vazgeç'] as const;
        if ((await askUser({ ...question, text: reason, choices })) !== choices[0]) return;
      }
    },

    /** True when the visit is over. */
    finish: () =>
      enterVisit({
        title: 'Ziyaret',
        text: 'Ziyaret Bitirilsin Mi?',
        name: ['note', customer._key_dag_rota, account, addressKey].map(keyText).join('.'),
        entry: { note: '' },
        buttons: ['Evet', 'Hayır'],
        async send({ note }) {
          const left = await outbox.send();
          // What the server doesn't want can't hold up the visits for good.
          if (left && !left.refused) return left.reason;
          return store(recordOf(VISIT_END, await whereNow(), 0, note));
        },
      }),

    /** Whatever was saved for this customer is part of the visit. */
    async did(kind: string, key: unknown): Promise<void> {
      const isRunning = started.get();
      const device = isRunning ? placeOf(undefined) : await during(nearPlace);
      if (device) await outbox.add(recordOf(kind, device, key as Key), isRunning ? whereNow() : undefined);
    },
  };
}
