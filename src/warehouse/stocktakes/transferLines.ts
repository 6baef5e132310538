import { hasKey, keyOf, type Row, sameKey } from '@/core/keys';
import { savedChanges } from '@/core/savedChanges';
import { translate } from '@/core/translate';
import type { AppServices } from '@/framework/appServices';
import type { OpenStocktake } from './openStocktake';
import type { ProductQuantities } from './stocktakeContents';

/**
 * Whether what one count has is in another, so many times. Most of its stocks decide: others go on counting meanwhile,
 * and after an earlier transfer some lines were mended.
 */
function isIn(own: ProductQuantities, there: ProductQuantities, times = 1): boolean {
  const stocks = [...own].filter(([, much]) => much.gt(0));
  const held = stocks.filter(([stock, much]) => there.get(stock)?.gte(much.times(times)));
  return held.length > 0 && held.length * 2 >= stocks.length;
}

const grown = (before: ProductQuantities, after: ProductQuantities): ProductQuantities =>
  new Map([...after].map(([stock, much]) => [stock, much.minus(before.get(stock) ?? 0)]));

const AGAIN =
  'Kalemlerinin çoğu bu sayımda var. Daha önce aktarıldıysa, yeniden aktarınca miktarlar iki katına çıkar.';
const ELSEWHERE = 'Başka bir deponun sayımı. Aktarılırsa kalemleri bu deponun stoku sayılır.';
const TWICE = 'Bağlantı kesilince ağ isteği yeniden göndermiş. Miktarları kalemlerde düzeltin.';
const UNHEARD = 'Sunucudan yanıt gelmedi. Kalemlere bakın.';
const NOT_DONE = 'Sunucudan yanıt gelmedi, kalemleri aktarılmamış. Yeniden deneyin.';
const DONE = 'Yanıt gelmemişti, ama kalemleri aktarılmış.';

/** Brings the lines of another count into this one; true when they have come. Twice, they would double the stock. */
export async function transferLines(
  stocktake: Pick<OpenStocktake, 'key' | 'record' | 'upperOperation' | 'contents'>,
  other: Row,
  io: Pick<AppServices, 'callServer' | 'askUser' | 'showMessage'>,
): Promise<boolean> {
  const name = (text: string) => `${other.fisno}: ${translate._(text)}`;
  const mayGo = async (title: string, text: string, go: string) =>
    (await io.askUser(title, text, ['Vazgeç', go], 'Warning')) === go;
  const [own, theirs] = [stocktake.upperOperation, other._key_sis_ust_islem_turu];
  const isOther = hasKey(own) && hasKey(theirs) && !sameKey(own, theirs);
  const question = 'Aktarılan depo sayımının üst işlem türü farklı. Devam etmek istiyor musunuz ?';
  if (isOther && !(await mayGo('Uyarı!', question, 'Evet'))) return false;

  // One tap in a list too many, and the stock of one warehouse counts as that of another.
  const [here, there] = [stocktake.record.get()?._key_sis_depo, other._key_sis_depo].map(keyOf);
  const isElsewhere = hasKey(here) && hasKey(there) && !sameKey(here, there);
  const elsewhere = `${[other.fisno, other.depoadi].filter(Boolean).join(' · ')}\n${translate._(ELSEWHERE)}`;
  if (isElsewhere && !(await mayGo('Uyarı!', elsewhere, 'Yine de Aktar'))) return false;

  const [before, taken] = await Promise.all([
    stocktake.contents.fetchProductQuantities(),
    stocktake.contents.fetchProductQuantities(other._key),
  ]);
  if (!before || !taken) {
    io.showMessage(name('Sunucuya erişilemiyor!'), 'Error');
    return false;
  }
  if (isIn(taken, before) && !(await mayGo('Kalemler Zaten Var', name(AGAIN), 'Yine de Aktar'))) return false;

  const kart = { _key_scf_sayimfisi: stocktake.key, sayimfisikey: other._key };
  const answer = await io.callServer(
    'scf_sayimfisi_depo_sayimi_aktar',
    { kart },
    { callerShowsRefusal: true },
  );
  if (answer.state === 'refused') {
    const [first = '', ...more] = answer.reasons;
    io.showMessage([name(first), ...more], 'Error');
    return false;
  }
  const after = await stocktake.contents.fetchProductQuantities();
  const come = after && grown(before, after);
  const isDone = answer.state === 'done' || (!!come && isIn(taken, come));
  if (isDone) savedChanges.reloadLists();
  if (come && isIn(taken, come, 2)) await io.askUser('İki Kez Aktarıldı', name(TWICE), ['Tamam'], 'Warning');
  else if (answer.state === 'done') io.showMessage(answer.reply.msg ?? '', 'Success');
  else if (isDone) io.showMessage(name(DONE), 'Success');
  else io.showMessage(name(come ? NOT_DONE : UNHEARD), 'Error');
  return isDone;
}
