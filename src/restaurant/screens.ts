/*
 * Maps screen names to the restaurant's components. A dynamic import loads a component's module
 * only when its entry is called, and then picks one named export out of it. The lists share a
 * single module, and `UnpayableAccountList` is entered twice: as the component itself and as its
 * `functional` member. A renamed export has to be renamed here, too.
 */
import type { ScreenTable } from '@/core/screenRegistry';

export const screens: ScreenTable = {
  Rst1000: () => import('./board/TableBoardScreen').then(m => m.TableBoardScreen),
  Rst1000KuryeIslem: () => import('./delivery/DeliveriesScreen').then(m => m.DeliveriesScreen),
  Rst1000TopluKuryeAta: () => import('./delivery/TakeOverScreen').then(m => m.TakeOverScreen),
  Rst1000MasaBilgi: () => import('./tableInfo/TableInfoScreen').then(m => m.TableInfoScreen),
  Rst1000MasaDetay: () => import('./order/OrderScreen').then(m => m.OrderScreen),
  Rst1000MasaIslem: () => import('./openTable/OpenTableScreen').then(m => m.OpenTableScreen),
  Rst1000Tahsilat: () => import('./payment/PaymentScreen').then(m => m.PaymentScreen),
  Rst1000SiparisNotu: () => import('./order/KitchenNotesScreen').then(m => m.KitchenNotesScreen),
  Rst1010: () => import('./lists').then(m => m.RestaurantOrderList),
  Rst1100: () => import('./lists').then(m => m.HallList),
  Rst1200: () => import('./lists').then(m => m.WaiterList),
  Rst1300: () => import('./lists').then(m => m.MenuHeadingList),
  Rst1700: () => import('./lists').then(m => m.UnpayableAccountList),
  Rst1700Functional: () => import('./lists').then(m => m.UnpayableAccountList.functional),
};
