import { hasKey, keyOf, sameKey } from '@/core/keys';
import type { StocktakeRow } from '@/core/records/stock';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { OpenStocktake } from './openStocktake';
import type { ProductQuantities } from './stocktakeContents';

/**
 * Returns whether a stocktake contains most of another one: at least half of the other's products, each with its
 * quantity times `times` or more. Not all of them, as colleagues count on, and lines can have been corrected since a
 * transfer. False if the other one is empty.
 */
function containsMost(container: ProductQuantities, other: ProductQuantities, times = 1): boolean {
  const countedProducts = [...other].filter(([, quantity]) => quantity.gt(0));
  const contained = countedProducts.filter(([productKey, quantity]) =>
    container.get(productKey)?.gte(quantity.times(times)),
  );
  return contained.length > 0 && contained.length * 2 >= countedProducts.length;
}

/** Returns by how much the quantity of each product in `after` has grown; all of it if it wasn't there before. */
const growthOf = (before: ProductQuantities, after: ProductQuantities): ProductQuantities =>
  new Map(
    [...after].map(([productKey, quantity]) => [productKey, quantity.minus(before.get(productKey) ?? 0)]),
  );

const ALREADY_CONTAINED =
  'Kalemlerinin çoğu bu sayımda var. Daha önce aktarıldıysa, yeniden aktarınca miktarlar iki katına çıkar.';
const OTHER_WAREHOUSE = 'Başka bir deponun sayımı. Aktarılırsa kalemleri bu deponun stoku sayılır.';
const OTHER_UPPER_OPERATION = 'Aktarılan depo sayımının üst işlem türü farklı. Devam etmek istiyor musunuz ?';
const DOUBLED = 'Bağlantı kesilince ağ isteği yeniden göndermiş. Miktarları kalemlerde düzeltin.';
const MAYBE_TRANSFERRED = 'Sunucudan yanıt gelmedi. Kalemlere bakın.';
const NOT_TRANSFERRED = 'Sunucudan yanıt gelmedi, kalemleri aktarılmamış. Yeniden deneyin.';
const TRANSFERRED = 'Yanıt gelmemişti, ama kalemleri aktarılmış.';

/**
 * Adds the lines of another stocktake (`other`, its row in the list) to this one, on the server, and tells the user
 * what has come of it. The other one keeps its lines. Asks him before if that may be a mistake: another warehouse or
 * upper operation, or most lines are there already. Returns whether the lines were added; if the answer was lost, the
 * quantities tell, and false can also mean that nobody knows. The caller shows the lines anew.
 */
export async function transferLines(
  stocktake: Pick<OpenStocktake, 'key' | 'record' | 'upperOperation' | 'contents'>,
  other: Pick<StocktakeRow, '_key' | 'fisno' | 'depoadi' | '_key_sis_depo' | '_key_sis_ust_islem_turu'>,
  app: Pick<AppServices, 'callServer' | 'askUser' | 'showMessage'>,
): Promise<boolean> {
  /** Returns a translated text with the other stocktake's number before it: "SY12: Sunucuya erişilemiyor!". */
  const withNumber = (text: string): string => `${other.fisno}: ${translate._(text)}`;
  /** Asks the user whether to go on, and waits. `yes`: text of the button for that. False if he says no or leaves. */
  const confirm = async (title: string, text: string, yes: string): Promise<boolean> =>
    (await app.askUser(title, text, ['Vazgeç', yes], 'Warning')) === yes;

  const operations = [stocktake.upperOperation, other._key_sis_ust_islem_turu] as const;
  const hasOtherOperation = operations.every(hasKey) && !sameKey(...operations);
  if (hasOtherOperation && !(await confirm('Uyarı!', OTHER_UPPER_OPERATION, 'Evet'))) return false;

  const warehouses = [keyOf(stocktake.record.get()?._key_sis_depo), keyOf(other._key_sis_depo)] as const;
  const hasOtherWarehouse = warehouses.every(hasKey) && !sameKey(...warehouses);
  const otherName = [other.fisno, other.depoadi].filter(Boolean).join(' · ');
  const warehouseQuestion = `${otherName}\n${translate._(OTHER_WAREHOUSE)}`;
  if (hasOtherWarehouse && !(await confirm('Uyarı!', warehouseQuestion, 'Yine de Aktar'))) return false;

  const { contents } = stocktake;
  const [before, added] = await Promise.all([
    contents.fetchProductQuantities(),
    contents.fetchProductQuantities(other._key),
  ]);
  if (!before || !added) {
    app.showMessage(withNumber('Sunucuya erişilemiyor!'), 'Error');
    return false;
  }
  const repeatQuestion = withNumber(ALREADY_CONTAINED);
  if (containsMost(before, added) && !(await confirm('Kalemler Zaten Var', repeatQuestion, 'Yine de Aktar')))
    return false;

  const kart = { _key_scf_sayimfisi: stocktake.key, sayimfisikey: other._key };
  const answer = await app.callServer(
    'scf_sayimfisi_depo_sayimi_aktar',
    { kart },
    { callerShowsRefusal: true },
  );
  if (answer.state === 'refused') {
    const [firstReason = '', ...otherReasons] = answer.reasons;
    app.showMessage([withNumber(firstReason), ...otherReasons], 'Error');
    return false;
  }
  // Without an answer, and if the network has sent the call twice, only the quantities tell what has happened.
  const after = await contents.fetchProductQuantities();
  const growth = after && growthOf(before, after);
  const isTransferred = answer.state === 'done' || (!!growth && containsMost(growth, added));
  if (isTransferred) savedChanges.reloadLists();
  if (growth && containsMost(growth, added, 2))
    await app.askUser('İki Kez Aktarıldı', withNumber(DOUBLED), ['Tamam'], 'Warning');
  else if (answer.state === 'done') app.showMessage(answer.reply.msg ?? '', 'Success');
  else if (isTransferred) app.showMessage(withNumber(TRANSFERRED), 'Success');
  else app.showMessage(withNumber(growth ? NOT_TRANSFERRED : MAYBE_TRANSFERRED), 'Error');
  return isTransferred;
}
