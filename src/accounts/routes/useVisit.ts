import { useEffect, useRef, useState } from 'react';
import { Linking, Platform } from 'react-native';
import { infoPanel } from '@/core/info';
import { hasKey, type Key, keyText } from '@/core/keys';
import { translate } from '@/core/translate';
import { zxcommon } from '@/core/zxcommon';
import type { Row } from '@/framework/list/types';
import { currentPosition, type Point } from '@/platform/location';
import { ask } from '@/ui/dialogs/dialogs';
import { addVisit } from './calls';
import { nearness, placeOf, type RouteCustomer, VISIT_END, VISIT_START } from './day';
import { kept } from './kept';
import { enterVisit } from './VisitEntry';

/** Something that was saved at the customer's, and whose visit record isn't stored yet. */
interface Done {
  kind: string;
  key: string;
}

const NO_POSITION =
  'Ziyarete başlayabilmek için cihazınızın konum servislerinden, konum erişimine izin vermeniz gerekmekte';
const ENABLE = 'Konumu Etkinleştir';

const warn = (text: string) => ask({ type: 'Warning', title: 'Uyarı!', text });

async function askForPosition(): Promise<void> {
  const choices = Platform.OS === 'web' ? ['Kapat'] : [ENABLE, 'Kapat'];
  const choice = await ask({ type: 'Warning', title: 'Uyarı!', text: NO_POSITION, choices });
  if (choice === ENABLE) await Linking.openSettings().catch(() => {});
}

function tooFar(limit: number, metres: number): Promise<unknown> {
  const wanted = `${translate._('Devam edebilmek için ziyaret edilecek cari adresinden')} ${limit} ${translate._('Metre mesafede olmalısınız')}`;
  const now = `${translate._('Cari adresi ile aranızdaki mesafe')} ${metres} ${translate._('Metre')}`;
  return warn(`${wanted} \n\n (${now})`);
}

const pointOf = (address: Row | undefined): Point => ({
  latitude: Number(address?.koordinat_latitude) || 0,
  longitude: Number(address?.koordinat_longitude) || 0,
});

/** One visit: begun and ended by the server's yes, with a record of each thing that was done in it. */
export function useVisit(customer: RouteCustomer, address: Row | undefined, begun: boolean) {
  const [started, setStarted] = useState(begun);
  const [busy, setBusy] = useState(false);
  const [unsent, setUnsent] = useState<Done[]>([]);
  // Screens that were opened from here report back later than this was drawn.
  const now = useRef({ started, unsent, address });
  now.current = { started, unsent, address };

  const account = customer._key_scf_carikart._key;
  const place = customer._key_scf_carikart_adresleri._key;
  const name = [customer._key_dag_rota, account, place].map(keyText).join('.');

  function keep(list: Done[]) {
    now.current.unsent = list;
    setUnsent(list);
    void (list.length ? kept.write(`done.${name}`, list) : kept.remove(`done.${name}`));
  }
  useEffect(() => {
    void kept.read<Done[]>(`done.${name}`).then(list => list?.length && keep(list));
  }, [name]);

  /** Why it wasn't stored; 'closed' when it may not be, from here, and the user knows. */
  async function record(kind: string, key: Key = 0, note = ''): Promise<string | undefined> {
    const device = placeOf(await currentPosition());
    if (!now.current.started) {
      const limit = Number.parseInt(zxcommon.getScreenParameterValue('mob', 'mob.mob.rotamesafesi'), 10);
      const near = nearness(limit, pointOf(now.current.address), device);
      if (near === 'unknown') await askForPosition();
      else if (typeof near === 'object') await tooFar(limit, near.metres);
      if (near !== 'near') return 'closed';
    }
    const answer = await addVisit({
      _key_dag_rota: customer._key_dag_rota,
      _key_islem: hasKey(key) ? BigInt(keyText(key)) : 0,
      _key_scf_carikart: account,
      _key_scf_carikart_adresleri: keyText(place),
      islemturu: kind,
      note,
      ...device,
    });
    if ('reason' in answer) return answer.reason;
    infoPanel.updatePanel('Rota Ekleme Gerçekleştirilmiştir.', 'Success');
  }

  async function sendUnsent(): Promise<string | undefined> {
    for (const one of now.current.unsent) {
      const reason = await record(one.kind, one.key);
      if (reason && reason !== 'closed') return reason;
      keep(now.current.unsent.filter(other => other !== one));
    }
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
    started,
    busy,
    unsent,

    async start(): Promise<void> {
      const question = { type: 'Warning', title: 'Ziyaret', choices: ['Evet', 'Hayır'] } as const;
      if ((await ask({ ...question, text: 'Ziyaret Başlatılsın Mı?' })) !== 'Evet') return;
      for (;;) {
        const reason = await during(() => record(VISIT_START));
        if (reason === 'closed') return;
        if (!reason) return setStarted(true);
        const choices = ['Tekrar Dene', 'Vazgeç'] as const;
        if ((await ask({ ...question, text: reason, choices })) !== choices[0]) return;
      }
    },

    /** True when the visit is over. */
    finish: () =>
      enterVisit({
        title: 'Ziyaret',
        text: 'Ziyaret Bitirilsin Mi?',
        name: `note.${name}`,
        entry: { note: '' },
        buttons: ['Evet', 'Hayır'],
        send: async ({ note }) => (await sendUnsent()) ?? (await record(VISIT_END, 0, note)),
      }),

    /** Whatever was saved for this customer is part of the visit. */
    async did(kind: string, key: unknown): Promise<void> {
      const done = { kind, key: keyText(key) };
      // Kept first: the app can be closed while this is under way.
      keep([...now.current.unsent, done]);
      await during(sendUnsent);
    },

    sendAgain: () => during(sendUnsent),
  };
}
