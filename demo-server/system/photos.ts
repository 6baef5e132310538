/** Photos of records. They are stored as data addresses, which a browser shows without another request. */
import { methods as names } from '../../src/core/methods.ts';
import { failure, type Method, type Row } from '../core.ts';
import { keyOf } from '../json.ts';

/**
 * The fields of a call may be wrapped in `kart`, wrapped in `params`, or stand directly among its
 * arguments. The first wrapper that isn't null or undefined wins, and what stands beside it is no
 * longer seen here.
 */
const valuesOf = (args: Row): Row => args.kart ?? args.params ?? args;

/** Methods that list, add and reorder the photos of a record. */
export const photoMethods: Record<string, Method> = {
  [names.fotografListele]: (args, { db }) => ({
    result: db
      .table('sis_kayit_fotografi')
      .filter(photo => photo._key_kayit === keyOf(valuesOf(args)._key_kayit ?? args.key))
      .sort((a, b) => a.order_id - b.order_id),
  }),
  [names.fotografEkle](args, { db, today, user }) {
    const { kayitturu, _key_kayit, order_id, icerik, ek_bilgi } = valuesOf(args);
    if (!icerik) throw failure('Fotoğraf boş.');
    const url = `data:image/jpeg;base64,${icerik}`;
    // A missing, zero or non-numeric `order_id` becomes 1. Both address fields get the same full
    // data address, so each row carries the picture twice.
    const { _key } = db.add('sis_kayit_fotografi', {
      kayitturu,
      _key_kayit: keyOf(_key_kayit),
      order_id: Number(order_id) || 1,
      ek_bilgi: ek_bilgi ?? '',
      aws_url: url,
      aws_url_full: url,
      _date: today(),
      _user: user._key,
    });
    return { key: _key, result: { _key }, msg: 'Fotoğraf eklendi.' };
  },
  [names.fotografGuncelle](args, { db }) {
    // A `key` beside the wrapper goes before a `_key` inside it.
    const photo = db.find(args.key ?? valuesOf(args)._key);
    if (!photo) throw failure('Fotoğraf bulunamadı.');
    // Zero or text that isn't a number keeps the photo's present position.
    photo.order_id = Number(valuesOf(args).order_id) || photo.order_id;
    return { msg: 'Fotoğraf güncellendi.' };
  },
};
