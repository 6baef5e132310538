import { useRef, useState } from 'react';
import { Linking, Platform } from 'react-native';
import { positionOf } from '@/accounts/addresses/navigationApps';
import { infoPanel } from '@/core/infoPanel';
import { hasKey, type Key, keyText } from '@/core/keys';
import { type Observable, useObservable } from '@/core/observable';
import { parameter } from '@/core/parameters';
import type { AccountCardAddress } from '@/core/records/accounts';
import { translate } from '@/core/translate';
import { findUnsavedOrders } from '@/framework/drafts/documentDrafts';
import { locateDevice, type Point } from '@/platform/location';
import { askUser, showWarningDialog } from '@/ui/dialogs/dialogs';
import { nearness, positionToSend, VISIT_END, VISIT_START, type VisitedCustomer } from './routeDay';
import { askVisitDetails } from './VisitDialog';
import { visitOutbox } from './visitOutbox';
import { type NewVisit, saveVisit } from './visitRequests';

const NO_POSITION =
  'Ziyarete başlayabilmek için cihazınızın konum servislerinden, konum erişimine izin vermeniz gerekmekte';
const ENABLE = 'Konumu Etkinleştir';

/** Tells the user that a visit needs the device's position. On phones he can open the settings from there. */
async function askToEnablePosition(): Promise<void> {
  const choices = Platform.OS === 'web' ? ['Kapat'] : [ENABLE, 'Kapat'];
  const choice = await askUser({ type: 'Warning', title: 'Uyarı!', text: NO_POSITION, choices });
  if (choice === ENABLE) await Linking.openSettings().catch(() => {});
}

/** Tells the user how far he is from the address, and how near he has to be. Both in metres. */
function showTooFar(limit: number, metres: number): Promise<unknown> {
  const wanted = `${translate._('Devam edebilmek için ziyaret edilecek cari adresinden')} ${limit} ${translate._('Metre mesafede olmalısınız')}`;
  const now = `${translate._('Cari adresi ile aranızdaki mesafe')} ${metres} ${translate._('Metre')}`;
  return showWarningDialog(`${wanted} \n\n (${now})`);
}

interface VisitState {
  isStarted: boolean;
  /** The device is being located, or the start or end is being saved. */
  isBusy: boolean;
  /**
   * Asks the user and starts the visit. After a failure asks whether to try again. If he is too far from the address,
   * he is only told.
   */
  start(): Promise<void>;
  /**
   * Asks for a note and ends the visit, after sending what waits in `visitOutbox`. Returns true once that is saved;
   * undefined if the user leaves.
   */
  finish(): Promise<true | undefined>;
  /**
   * Records something that was done during the visit, such as an order with this `key`. What can't be sent now waits in
   * `visitOutbox`. If the visit hasn't been started, the device must be near the address: if it isn't, the user is
   * told, and nothing is recorded.
   */
  addActivity(kind: string, key: unknown): Promise<void>;
}

/**
 * Returns the state of one customer's visit, and functions that start, fill and end it. `address`: its position is
 * compared with the device's. `isStarted` belongs to the caller. `day`: the only day on which the visit can be saved.
 */
export function useVisit(
  customer: VisitedCustomer,
  address: AccountCardAddress | undefined,
  isStarted: Observable<boolean>,
  day: string | undefined,
): VisitState {
  const [isBusy, setIsBusy] = useState(false);
  // A screen that was opened from here returns later, when the address may have changed.
  const currentAddress = useRef(address);
  currentAddress.current = address;

  const accountKey = customer._key_scf_carikart._key;
  const addressKey = customer._key_scf_carikart_adresleri._key;

  /** Returns a record for this customer, not yet saved. `key`: of the document that was made. */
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

  /**
   * Returns where the device is if a visit can begin there. Otherwise tells the user why not and returns undefined;
   * without a message if only one coordinate of the address or device is known.
   */
  async function locateNearAddress(): Promise<Point | undefined> {
    const device = await locate();
    const limit = Number.parseInt(parameter('mob.mob.rotamesafesi'), 10);
    const addressPosition = currentAddress.current && positionOf(currentAddress.current);
    const near = nearness(limit, positionToSend(addressPosition), device);
    if (near === 'noDevicePosition') await askToEnablePosition();
    else if (typeof near === 'object') await showTooFar(limit, near.metres);
    return near === 'near' ? device : undefined;
  }

  /** Saves a visit's start or end and tells the user. Returns the reason if that fails, and shows nothing then. */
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
    isBusy,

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

    finish: () =>
      askVisitDetails({
        title: 'Ziyaret',
        text: 'Ziyaret Bitirilsin Mi?',
        draftName: ['note', customer._key_dag_rota, accountKey, addressKey].map(keyText).join('.'),
        entry: { note: '' },
        findUnsavedOrders: () => findUnsavedOrders(accountKey),
        buttons: ['Evet', 'Hayır'],
        async send({ note }) {
          const left = await visitOutbox.send();
          // Visits that the server has refused don't prevent the end of this one.
          if (left && !left.refused) return left.reason;
          return saveAndTell(createVisit(VISIT_END, await locate(), 0, note));
        },
      }),

    async addActivity(kind: string, key: unknown): Promise<void> {
      const isRunning = isStarted.get();
      const device = isRunning ? positionToSend(undefined) : await whileBusy(locateNearAddress);
      if (device)
        await visitOutbox.add(createVisit(kind, device, key as Key), isRunning ? locate() : undefined);
    },
  };
}
