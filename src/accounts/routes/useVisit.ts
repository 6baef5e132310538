import { useRef, useState } from 'react';
import { Linking, Platform } from 'react-native';
import { positionOf } from '@/accounts/addresses/navigationApps';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key, keyText } from '@/core/keys';
import { type Observable, useObservable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { AccountCardAddress } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { locateDevice, type Point } from '@/platform/location';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { nearness, positionToSend, VISIT_END, VISIT_START, type VisitedCustomer } from './routeDay';
import { askVisitDetails } from './VisitDialog';
import { visitOutbox } from './visitOutbox';
import { type NewVisit, saveVisit } from './visitRequests';

const NO_POSITION =
  'Ziyarete başlayabilmek için cihazınızın konum servislerinden, konum erişimine izin vermeniz gerekmekte';
const ENABLE = 'Konumu Etkinleştir';

async function askToEnablePosition(): Promise<void> {
  const choices = Platform.OS === 'web' ? ['Kapat'] : [ENABLE, 'Kapat'];
  const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: NO_POSITION, choices });
  if (choice === ENABLE) await Linking.openSettings().catch(() => {});
}

function showTooFar(limit: number, metres: number): Promise<unknown> {
  const wanted = `${translate._('Devam edebilmek için ziyaret edilecek cari adresinden')} ${limit} ${translate._('Metre mesafede olmalısınız')}`;
  const now = `${translate._('Cari adresi ile aranızdaki mesafe')} ${metres} ${translate._('Metre')}`;
  return showWarningDialog(`${wanted} \n\n (${now})`);
}

/** One visit: begun and ended by the server's yes, with a record of each thing that was done in it. */
export function useVisit(
  customer: VisitedCustomer,
  address: AccountCardAddress | undefined,
  isStarted: Observable<boolean>,
  day: string | undefined,
) {
  const [isBusy, setIsBusy] = useState(false);
  // Screens that were opened from here report back later than this was drawn.
  const currentAddress = useRef(address);
  currentAddress.current = address;

  const accountKey = customer._key_scf_carikart._key;
  const addressKey = customer._key_scf_carikart_adresleri._key;

  const createVisit = (kind: string, device: Point, key: Key = 0, note = ''): NewVisit => ({
    _key_dag_rota: customer._key_dag_rota,
    _key_islem: hasKey(key) ? BigInt(keyText(key)) : 0,
    _key_scf_carikart: accountKey,
    _key_scf_carikart_adresleri: keyText(addressKey),
    islemturu: kind,
    note,
    ...device,
  });

  const locate = async () => positionToSend(await locateDevice());

  /** Where the device is; undefined when a visit can't begin from there, and the user knows. */
  async function locateNearAddress(): Promise<Point | undefined> {
    const device = await locate();
    const limit = Number.parseInt(parameter('mob.mob.rotamesafesi'), 10);
    const there = currentAddress.current && positionOf(currentAddress.current);
    const near = nearness(limit, positionToSend(there), device);
    if (near === 'unknown') await askToEnablePosition();
    else if (typeof near === 'object') await showTooFar(limit, near.metres);
    return near === 'near' ? device : undefined;
  }

  async function saveAndTell(visit: NewVisit): Promise<string | undefined> {
    const answer = await saveVisit(visit, day);
    if ('reason' in answer) return answer.reason;
    const done = visit.islemturu === VISIT_START ? 'ziyaret başladı' : 'ziyaret bitti';
    const { unvan } = customer._key_scf_carikart;
    infoPanel.updatePanel([unvan, translate._(done)].filter(Boolean).join(': '), 'Success');
  }

  async function whileBusy<T>(step: () => Promise<T>): Promise<T> {
    setIsBusy(true);
    try {
      return await step();
    } finally {
      setIsBusy(false);
    }
  }

  return {
    isStarted: useObservable(isStarted),
    busy: isBusy,

    async start(): Promise<void> {
      const question = { type: 'Warning', title: 'Ziyaret', choices: ['Evet', 'Hayır'] } as const;
      if ((await askUser({ ...question, text: 'Ziyaret Başlatılsın Mı?' })) !== 'Evet') return;
      const device = await whileBusy(locateNearAddress);
      const visit = device && createVisit(VISIT_START, device);
      while (visit) {
        const reason = await whileBusy(() => saveAndTell(visit));
        if (!reason) return isStarted.set(true);
        const choices = ['Tekrar Dene', 'Vazgeç'] as const;
        if ((await askUser({ ...question, text: reason, choices })) !== choices[0]) return;
      }
    },

    /** True when the visit is over. */
    finish: () =>
      askVisitDetails({
        title: 'Ziyaret',
        text: 'Ziyaret Bitirilsin Mi?',
        draftName: ['note', customer._key_dag_rota, accountKey, addressKey].map(keyText).join('.'),
        entry: { note: '' },
        buttons: ['Evet', 'Hayır'],
        async send({ note }) {
          const left = await visitOutbox.send();
          // What the server doesn't want can't hold up the visits for good.
          if (left && !left.refused) return left.reason;
          return saveAndTell(createVisit(VISIT_END, await locate(), 0, note));
        },
      }),

    /** Whatever was saved for this customer is part of the visit. */
    async addActivity(kind: string, key: unknown): Promise<void> {
      const isRunning = isStarted.get();
      const device = isRunning ? positionToSend(undefined) : await whileBusy(locateNearAddress);
      if (device)
        await visitOutbox.add(createVisit(kind, device, key as Key), isRunning ? locate() : undefined);
    },
  };
}
