import { companyAndPeriodArguments } from '@/core/data';
import type { Key } from '@/core/keys';
import { billActions } from '@/core/methods';
import type { MenuHeading, OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import type { CallOptions, CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { CoverCharge, Hall, Row, TableInfo } from './types';

const fromMobile = true;

/** How long the app waits for the answer to a change. Then it looks whether the server has done it. */
export const CHANGE_OPTIONS = { ms: 45_000 };

/** What the waiter reads when a change got no answer and the list was read again. */
export const NO_ANSWER_TEXT = 'Yanıt gelmedi. Liste yenilendi, yapılıp yapılmadığını buradan görebilirsiniz.';

/** Said after a dish's name, when more of it has gone from the bill than was taken off. */
export const TOO_FEW_LEFT_TEXT =
  'hesapta beklenenden az kaldı. Ağ işlemi iki kez iletmiş ya da başkası da aynısını yapmış olabilir, kontrol edin.';

/** The orders of a hall that are open now. */
interface HallOrders {
  _key_sis_sube: Key;
  __siparisler: OpenOrder[];
}

/** The server does many things by this one method: the first field of `params` says which. All of them are here. */
export const restaurantCalls = (app: AppServices) => {
  const send = <T = unknown>(params: Row, options: CallOptions = CHANGE_OPTIONS): Promise<CallOutcome<T>> =>
    app.callServer('rst_menu_getir', { params }, options);
  return {
    /** The whole menu is large, so this call can take longer than others. */
    fetchMenu: () => send<{ __menugruplari: MenuHeading[]; __salonlar: Hall[] }>({}, {}),
    /** `silent`: the board asks every few seconds, and not each failure is worth a message. */
    fetchHallOrders: (_key_rst_salon: Key, silent = false) =>
      send<HallOrders>({ masalaritazele: true, _key_rst_salon }, { silent, ms: 15_000 }),

    moveTable: (from: Key, to: Key) =>
      send({ masatasi: true, fromMobile, _key_rst_masa_source: from, _key_rst_masa_dest: to }),
    chargeCover: (
      charge: Partial<CoverCharge> & {
        _key_rst_masa: Key;
        _key_rst_garson: Key;
        kisisayisi: number;
        kisino?: 1;
      },
    ) => send({ kuveruygula: true, ...charge }),
    saveTableInfo: (order: Key, info: TableInfo) =>
      send({
        ...info,
        _key: order,
        basitsiparisbilgisiekle: true,
        fromMobile,
        ...(Number(info._key_rst_odenmez) && { siparisturu: 'O' }),
      }),

    changeLinePrice: (line: TableOrderLine, change: { fiyattipi: string; fiyat: string; indyuzde: string }) =>
      send({ urunfiyatdegis: true, secilenler: [line], ...change, fromMobile }),
    moveLinesToPerson: (order: Key, person: number, moves: { eskikalem: Row; aktarilanmiktar: number }[]) =>
      send({
        sipariskalemitasi: true,
        aktarilacakkalemler: moves,
        secilikisi: person,
        _key_rst_siparis: order,
      }),
    moveLinesToTable: (
      order: Key,
      to: { _key_rst_masa: Key; _key_rst_salon: Key; _key_sis_sube: Key },
      moves: { eskikalem: { _key: Key }; aktarilanmiktar: string }[],
    ) =>
      send({
        sipariskalemitasi: true,
        aktarilacakkalemler: moves,
        secilikisi: 1,
        _key_rst_siparis: order,
        ...companyAndPeriodArguments(),
        ...to,
      }),

    /** `person` 0: everybody's. */
    printBill: (order: Key, person: number, print: Row) =>
      send({ [billActions.take]: true, _key: order, kisino: person, fromMobile, ...print }),
    cancelPrintedBill: (order: Key, person: number) =>
      send({ [billActions.cancel]: true, _key: order, kisino: person, fromMobile }),
    fetchBill: (order: Key, silent = false) =>
      send<{ __kalemler: TableOrderLine[]; __onodemekalemler: TableOrderLine[] }>(
        { [billActions.amounts]: true, _key: order },
        { silent, ms: 20_000 },
      ),
    callCourse: (order: Key, mars: number, print: Row) =>
      send({ [billActions.course]: true, _key: order, mars, fromMobile, ...print }),

    /** One order as it was read, or the keys of several: [[key], [key]]. */
    assignCourier: (courier: Key, orders: Row) =>
      send({ kuryeata: true, _key_rst_garson: courier, kayitlar: orders }),
    markAsDelivered: (order: Key) => send({ kuryedurumudegistir: true, _key: order, kuryedurum: 'T' }),
  };
};
