/** Descriptions of forms and lists, and the users' designs of them. */
import { methods as names } from '../../src/core/methods.ts';
import { type CallContext, failure, type Method, type Row } from '../core.ts';
import { methodOfList } from '../lists.ts';
import { createFieldList, createTemplate, nextNumber } from '../screenTemplates.ts';

/** Returns the code of the list that a request is about. A screen with tabs names the tab's list in `params`. */
const listCodeOf = ({ screen_code, params }: Row) =>
  String(params?.screenNameTab ?? screen_code).toLowerCase();

/** Returns the caller's stored designs of a list. */
const designsOf = (ctx: CallContext, args: Row) =>
  ctx.db
    .table('sis_listeekran_dizayni')
    .filter(row => row.screen_code === listCodeOf(args) && row._user === ctx.user._key);

const findDesign = (ctx: CallContext, args: Row) =>
  designsOf(ctx, args).find(row => row.design_name === args.design_name);

/** Methods that describe forms and lists, store the user's designs of them, and give the next document number. */
export const screenMethods: Record<string, Method> = {
  sis_dinamik_ekran_getir({ screen_name }, ctx) {
    const form = ctx.forms[String(screen_name).toLowerCase()];
    if (!form) {
      ctx.reportUnknown(`template ${screen_name}`);
      throw failure(`Ekran tanımı bulunamadı: ${screen_name}`);
    }
    return { result: createTemplate(ctx, form) };
  },
  sis_dinamik_liste_ekran_alanlari_getir(args, ctx) {
    const screen_code = listCodeOf(args);
    const method = methodOfList(screen_code);
    if (!method) {
      ctx.reportUnknown(`list ${screen_code}`);
      throw failure(`Liste tanımı bulunamadı: ${screen_code}`);
    }
    const params = { __firma: args.firma_kodu, __donem: args.donem_kodu };
    const rows = ctx.call(method, { limit: 20, filters: '', params }).result as Row[];
    const names = designsOf(ctx, args).map(row => row.design_name);
    return { result: createFieldList(rows, names, method.replace('_listele', '')) };
  },
  sis_listeekran_dizayni_getir(args, ctx) {
    const design = findDesign(ctx, args);
    if (!design) throw failure('Tasarım bulunamadı.');
    return { result: design.kart };
  },
  [names.dizaynKaydet](args, ctx) {
    const { design_name, kart } = args;
    if (!design_name) throw failure('Tasarım adı boş olamaz.');
    const design = findDesign(ctx, args);
    if (design) design.kart = kart;
    else
      ctx.db.add('sis_listeekran_dizayni', {
        screen_code: listCodeOf(args),
        design_name,
        kart,
        _user: ctx.user._key,
      });
    return { msg: 'Tasarım kaydedildi.' };
  },
  sis_listeekran_dizayni_sil(args, ctx) {
    const design = findDesign(ctx, args);
    if (!design) throw failure('Tasarım bulunamadı.');
    ctx.db.remove('sis_listeekran_dizayni', design);
    return { msg: 'Tasarım silindi.' };
  },
  sis_numara_getir(args, ctx) {
    // The table has invoices of all kinds and branches: the app must say whose numbers it means.
    if (args.table_name === 'scf_fatura' && !args.filters?.length)
      ctx.reportUnknown(`series of ${args.column_name} over all invoices`);
    return { result: { kod: nextNumber(ctx, args) } };
  },
};
