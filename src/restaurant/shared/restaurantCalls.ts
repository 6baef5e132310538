import { companyAndPeriodArguments } from '@/core/data';
import type { Key } from '@/core/keys';
import { billActions } from '@/core/methods';
import type { MenuHeading, OpenOrder, TableOrderLine } from '@/core/records/restaurant';
import type { CallOptions, CallOutcome } from '@/core/webservice';
import type { AppServices } from '@/framework/appServices';
import type { CoverCharge, Hall, Row, TableInfo } from './types';

const fromMobile = true;

/** How long the app waits for the answer to a change: 45 seconds. After that the outcome is "unknown". */
export const CHANGE_OPTIONS = { ms: 45_000 };

/** Told when a change got no answer and the list was read again. */
export const NO_ANSWER_TEXT = 'Yanıt gelmedi. Liste yenilendi, yapılıp yapılmadığını buradan görebilirsiniz.';

/** Told after a dish's name if the bill has fewer of it left than expected. */
export const TOO_FEW_LEFT_TEXT =
  'hesapta beklenenden az kaldı. Ağ işlemi iki kez iletmiş ya da başkası da aynısını yapmış olabilir, kontrol edin.';

/** The open orders of a hall. */
interface HallOrders {
  _key_sis_sube: Key;
  __siparisler: OpenOrder[];
}

/**
 * Returns the calls that the server serves by the method `rst_menu_getir`. Each sends at once, shows failures unless it
 * is silent, and returns the outcome. None repeats a call or looks whether an unanswered one was carried out.
 */
export const restaurantCalls = (app: AppServices) => {
  const send = <T = unknown>(params: Row, options: CallOptions = CHANGE_OPTIONS): Promise<CallOutcome<T>> =>
    app.callServer('rst_menu_getir', { params }, options);
  return {
    /** Fetches the menu and the halls. Waits longer for the answer than the others, because the menu is large. */
    fetchMenu: () => send<{ __menugruplari: MenuHeading[]; __salonlar: Hall[] }>({}, {}),
    /** Fetches the open orders of a hall. */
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

    /** Prints a person's bill and marks it as printed. `person` 0: the bills of all persons. */
    printBill: (order: Key, person: number, print: Row) =>
      send({ [billActions.take]: true, _key: order, kisino: person, fromMobile, ...print }),
    cancelPrintedBill: (order: Key, person: number) =>
      send({ [billActions.cancel]: true, _key: order, kisino: person, fromMobile }),
    /**
     * Fetches what is still to be paid of an order, line by line: `__kalemler`. `__onodemekalemler` are the lines with
     * money paid in advance.
     */
    fetchBill: (order: Key, silent = false) =>
      send<{ __kalemler: TableOrderLine[]; __onodemekalemler: TableOrderLine[] }>(
        { [billActions.amounts]: true, _key: order },
        { silent, ms: 20_000 },
      ),
    callCourse: (order: Key, mars: number, print: Row) =>
      send({ [billActions.course]: true, _key: order, mars, fromMobile, ...print }),

    /** Assigns orders to a courier. `orders`: one order as it was read, or the keys of several, [[key], [key]]. */
    assignCourier: (courier: Key, orders: Row) =>
      send({ kuryeata: true, _key_rst_garson: courier, kayitlar: orders }),
    markAsDelivered: (order: Key) => send({ kuryedurumudegistir: true, _key: order, kuryedurum: 'T' }),
  };
};
