/** Chat: messages between users and in groups, with their files. */
import { methods as names } from '../../src/core/methods.ts';
import { type Area, type CallContext, dayOf, failure, type Row, timeOf } from '../core.ts';
import { keyOf } from '../json.ts';

/** Returns the key of the group that a request names; 0n if it names none. */
const groupKeyOf = ({ grupkey, _key_sis_chat_grup }: Row) => keyOf(grupkey ?? _key_sis_chat_grup);

/** Returns the caller's messages with a user or group, newest first. */
function messagesWith(partner: bigint, { db, user }: CallContext): Row[] {
  const own = user._key;
  // A message to the partner counts if the caller wrote it, since others write to that user too.
  // If the partner is a group, recognised by its filled `grupadi`, it counts whoever wrote it. Any
  // other message must go from the partner to the caller, so what a colleague writes in a group
  // stays out of the private conversation. "Newest" means last in the table; `tarih` isn't looked
  // at.
  return db
    .table('sis_chat_mesaj')
    .filter(({ _key_sis_kullanici_gonderici: from, _key_sis_kullanici_alici: to }) =>
      partner === to ? from === own || !!db.find(to)?.grupadi : from === partner && to === own,
    )
    .toReversed();
}

/** Returns how many of these messages the caller hasn't read. His own don't count. */
const countUnread = (rows: Row[], { user }: CallContext) =>
  rows.filter(row => row._key_sis_kullanici_gonderici !== user._key && !row.okuyanlar.includes(user._key))
    .length;

/** Returns the groups that the caller belongs to. */
const groupsOf = ({ db, user }: CallContext) =>
  db.table('sis_chat_grup').filter(group => group.kullanicikeys.includes(user._key));

/** Returns a user or group with the last message and the number of unread ones. */
function conversationRow(row: Row, ctx: CallContext): Row {
  const messages = messagesWith(row._key, ctx);
  // With no messages `last` is undefined, and the three fields about it become ''.
  const [last] = messages;
  return {
    ...row,
    lastmessage: last?.mesaj ?? '',
    lastmessagesender: last?.gonderici ?? '',
    lastmessagetime: last?.tarih ?? '',
    okunmayanmesaj: countUnread(messages, ctx),
  };
}

/** Returns all other users and the caller's groups, each with its last message. */
function listConversations({ params = {} }: Row, ctx: CallContext): Row[] {
  // A right counts as given unless it is false or the text 'False'. Missing parameters therefore
  // allow users and groups alike, which the unread total below relies on when it passes {}.
  const allowed = (right: unknown) => right !== false && right !== 'False';
  // Copies chosen columns, so the rest of a user's record doesn't go out with the list. The caller
  // is left out by comparing objects, which works only if `ctx.user` is the table's own row.
  const people = ctx.db
    .table('sis_kullanici')
    .filter(user => user !== ctx.user && user.durum === 'A')
    .map(user => ({
      _key: user._key,
      kullaniciadi: user.kullaniciadi,
      gercekadi: user.gercekadi,
      aws_url: user.aws_url ?? '',
      durum: user.durum,
      chat_durum: user.chat_durum ?? 0,
      customdurum: user.chat_durum_mesaj ?? '',
    }));
  return [
    ...(allowed(params.bireyselYetki) ? people : []),
    ...(allowed(params.grupYetki) ? groupsOf(ctx) : []),
  ].map(row => conversationRow(row, ctx));
}

/** Returns the caller's stored preference with this code. Undefined if there is none. */
const findPreference = (ctx: CallContext, code: string) =>
  ctx.db
    .table('sis_kullanici_tercihi')
    .find(row => row.tercihkodu === code && keyOf(row._key_sis_kullanici) === ctx.user._key);

/**
 * The message methods share one piece of state: `okuyanlar`, the keys of the users who have read a
 * message. Sending starts it with the sender, fetching and marking add to it, and unread counts
 * are worked out from it anew at each call.
 */
export const area: Area = {
  lists: {
    sis5500: 'sis_sohbet',
  },
  rights: 'gen.sis sis5500*:05',
  tables: ['sis_chat_mesaj', 'sis_chat_grup'],
  seed(db) {
    // Needs at least three users. The group has to be added before the messages, because two of
    // them carry its key.
    const [demo, sales, store] = db.table('sis_kullanici') as [Row, Row, Row];
    const group = db.add('sis_chat_grup', {
      grupadi: 'Mağaza',
      turu: 'O',
      aciklama: 'Mağaza ve depo',
      kullanicikeys: [demo._key, sales._key, store._key],
      yoneticiler: [demo._key],
      readonly: 'H',
      aws_url: '',
    });
    const lines: [Row, Row, string][] = [
      [sales, demo, 'Gökserpin siparişini onayladınız mı?'],
      [demo, sales, 'Evet, sabah onayladım.'],
      [sales, demo, 'Teşekkürler, sevkiyata bilgi veriyorum.'],
      [store, demo, 'Çay kolileri geldi.'],
      [store, group, 'Sayım cuma günü.'],
      [demo, group, 'Tamam.'],
    ];
    // The first three messages get day -1 with 08:10 to 08:12, the others day 0 with 08:13 to
    // 08:15. The first two are read by both sides, the rest by their senders alone. So the first
    // user starts with three unread ones: one from each colleague and one in the group.
    for (const [i, [from, to, mesaj]] of lines.entries())
      db.add('sis_chat_mesaj', {
        mesaj,
        tarih: `${db.day(i < 3 ? -1 : 0)} 08:${10 + i}:00`,
        _key_sis_kullanici_gonderici: from._key,
        _key_sis_kullanici_alici: to._key,
        gonderici: from.kullaniciadi,
        dosya: false,
        dosyaboyutu: '',
        data: '',
        _key_sis_chat_mesaj_yanit: 0,
        cevaplananmesaj: '',
        okuyanlar: i < 2 ? [demo._key, sales._key] : [from._key],
      });
  },
  computedLists: { sis_sohbet_listele: listConversations },
  methods: {
    // Adds up the conversations instead of scanning all messages, so messages from a user whose
    // `durum` isn't 'A' don't count: he has no row in the list.
    [names.okunmayanMesaj]: (_, ctx) => ({
      result: listConversations({}, ctx).reduce((sum, row) => sum + row.okunmayanmesaj, 0),
    }),
    sis_chatekran_guncelle({ params, limit }, ctx) {
      const last = keyOf(params?.lastKey);
      // A group key wins over `alicikey`; 0n is falsy and lets the second one through. Keeping
      // keys above `last` gives the newer messages only as long as later rows get higher keys.
      const rows = messagesWith(groupKeyOf(params) || keyOf(params?.alicikey), ctx).filter(
        row => row._key > last,
      );
      // Whoever fetches messages has read them.
      for (const row of rows) if (!row.okuyanlar.includes(ctx.user._key)) row.okuyanlar.push(ctx.user._key);
      // Without `start` and `limit` this is the newest 25; a `start` of 25 gives the rows from 25
      // up to, but not including, 50.
      const shown = rows.slice(
        Number(params?.start) || 0,
        (Number(params?.start) || 0) + (Number(limit) || 25),
      );
      // The file's content stays behind to keep the answer small. `dosya` and `dosyaboyutu`
      // remain, and `sis_chatdosya_getir` returns the content by the message's key.
      return { result: shown.map(({ okuyanlar, data, datatipi, ...row }) => row) };
    },
    sis_mesaj_gonder({ params }, { db, user, now, reportUnknown }) {
      const to = groupKeyOf(params) || keyOf(params._key_sis_kullanici_alici);
      if (!db.find(to)) throw failure('Alıcı bulunamadı.');
      // This is reported but doesn't stop the call. The message is stored under the caller's own
      // key and name, whatever sender the request gives.
      if (keyOf(params._key_sis_kullanici_gonderici) !== user._key)
        reportUnknown('message in another user’s name');
      // For a file, its name takes the place of the text. The sender is the first reader.
      const row = db.add('sis_chat_mesaj', {
        mesaj: params.fileName || params.mesaj,
        tarih: `${dayOf(now())} ${timeOf(now())}`,
        _key_sis_kullanici_gonderici: user._key,
        _key_sis_kullanici_alici: to,
        gonderici: user.kullaniciadi,
        dosya: !!params.dosya,
        dosyaboyutu: params.dosyaboyutu ?? '',
        datatipi: params.datatipi ?? '',
        data: params.data ?? '',
        _key_sis_chat_mesaj_yanit: keyOf(params._key_sis_chat_mesaj_yanit) || 0,
        cevaplananmesaj: params.cevaplananmesaj ?? '',
        okuyanlar: [user._key],
      });
      return { result: row._key };
    },
    sis_mesaj_sil({ params }, { db, user }) {
      const row = db.table('sis_chat_mesaj').find(one => one._key === keyOf(params._key));
      // A message that doesn't exist and one that somebody else wrote end in the same failure,
      // before anything is removed.
      if (!row || row._key_sis_kullanici_gonderici !== user._key) throw failure('Mesaj silinemedi.');
      db.remove('sis_chat_mesaj', row);
      return { msg: 'Mesaj silindi.' };
    },
    sis_chatdosya_getir({ params }, { db }) {
      const row = db.find(params.fileKey);
      if (!row?.dosya) throw failure('Dosya bulunamadı.');
      return { result: { dataType: row.datatipi, data: row.data } };
    },
    sis_okundu_isaretle({ params }, ctx) {
      // Does the marking of `sis_chatekran_guncelle` for the whole conversation without returning
      // it. The test before `push` keeps each reader in the list once, however often this is
      // called.
      for (const row of messagesWith(groupKeyOf(params) || keyOf(params.alicikey), ctx))
        if (!row.okuyanlar.includes(ctx.user._key)) row.okuyanlar.push(ctx.user._key);
      return {};
    },
    sis_grup_sil({ params }, { db, user }) {
      const group = db.find(groupKeyOf(params));
      if (!group) throw failure('Grup bulunamadı.');
      // Takes only the caller out. The group and its messages stay for the other members, and for
      // someone who isn't a member nothing changes.
      group.kullanicikeys = group.kullanicikeys.filter((key: bigint) => key !== user._key);
      return { msg: 'Gruptan ayrıldınız.' };
    },
    sis_chatdurum_guncelle({ params }, { user }) {
      Object.assign(user, params);
      return {};
    },
    sis_bildirim_tercihi_getir: ({ params }, ctx) => ({
      result: findPreference(ctx, `sis5500.muteuser.${params?.tercihKodu}`)?.tercih ?? 'H',
    }),
    sis_bildirim_tercihi_degistir({ kart }, ctx) {
      // The code is used as it comes, while `sis_bildirim_tercihi_getir` puts "sis5500.muteuser."
      // before its own. A caller must therefore send the full code here for that method to find
      // the row. Changing the stored row, if there is one, avoids a second row for the same user
      // and code.
      const row = findPreference(ctx, kart.tercihkodu);
      if (row) row.tercih = kart.tercih;
      else
        ctx.db.add('sis_kullanici_tercihi', {
          _key_sis_kullanici: ctx.user._key,
          tercihkodu: kart.tercihkodu,
          tercih: kart.tercih,
        });
      return {};
    },
  },
};
