/** What the server tells about screens: templates, field lists, the user's saved filters, document numbers. */
import { methods as names } from '../../src/core/methods.ts';
import { type Ctx, fail, type Method, type Row } from '../core.ts';
import { fieldList, nextNumber, template } from '../forms.ts';
import { listMethod } from '../lists.ts';

/** The tabs of one screen show different lists: they say which in `params`. */
const codeOf = ({ screen_code, params }: Row) => String(params?.screenNameTab ?? screen_code).toLowerCase();

/**
 * Both conditions matter: the same list has designs of several users, and each caller may reach
 * only his own. `codeOf` gives lower case, so a stored `screen_code` has to be in lower case to be
 * found.
 */
const designs = (ctx: Ctx, args: Row) =>
  ctx.db
    .table('sis_listeekran_dizayni')
    .filter(row => row.screen_code === codeOf(args) && row._user === ctx.user._key);

/**
 * The name must match exactly, including case. Without a match the result is undefined: saving
 * then adds a row, while reading and deleting refuse the call.
 */
const designOf = (ctx: Ctx, args: Row) =>
  designs(ctx, args).find(row => row.design_name === args.design_name);

export const screens: Record<string, Method> = {
  sis_dinamik_ekran_getir({ screen_name }, ctx) {
    // Forms are looked up in lower case, so the keys of `ctx.forms` must be in lower case too.
    const form = ctx.forms[String(screen_name).toLowerCase()];
    if (!form) {
      ctx.unknown(`template ${screen_name}`);
      throw fail(`Ekran tanımı bulunamadı: ${screen_name}`);
    }
    return { result: template(ctx, form) };
  },
  sis_dinamik_liste_ekran_alanlari_getir(args, ctx) {
    const screen_code = codeOf(args);
    const method = listMethod(screen_code);
    if (!method) {
      ctx.unknown(`list ${screen_code}`);
      throw fail(`Liste tanımı bulunamadı: ${screen_code}`);
    }
    const params = { __firma: args.firma_kodu, __donem: args.donem_kodu };
    // The fields are derived from real rows: the list's own method runs without filters, for at
    // most 20 rows, in the company and period of the request.
    const rows = ctx.call(method, { limit: 20, filters: '', params }).result as Row[];
    // This hides the imported `names` within the method.
    const names = designs(ctx, args).map(row => row.design_name);
    // The last argument is the method's name without its ending: "sis_banka_listele" would give
    // "sis_banka".
    return { result: fieldList(rows, names, method.replace('_listele', '')) };
  },
  sis_listeekran_dizayni_getir(args, ctx) {
    const design = designOf(ctx, args);
    if (!design) throw fail('Tasarım bulunamadı.');
    return { result: design.kart };
  },
  [names.dizaynKaydet](args, ctx) {
    const { design_name, kart } = args;
    if (!design_name) throw fail('Tasarım adı boş olamaz.');
    const design = designOf(ctx, args);
    // Saving under a name that the user already has for this list replaces the design's content,
    // so names stay unique per user and list.
    if (design) design.kart = kart;
    else
      ctx.db.add('sis_listeekran_dizayni', {
        screen_code: codeOf(args),
        design_name,
        kart,
        _user: ctx.user._key,
      });
    return { msg: 'Tasarım kaydedildi.' };
  },
  sis_listeekran_dizayni_sil(args, ctx) {
    const design = designOf(ctx, args);
    if (!design) throw fail('Tasarım bulunamadı.');
    ctx.db.remove('sis_listeekran_dizayni', design);
    return { msg: 'Tasarım silindi.' };
  },
  sis_numara_getir(args, ctx) {
    // Sales and purchases of all branches stand in one table.
    if (args.table_name === 'scf_fatura' && !args.filters?.length)
      ctx.unknown(`series of ${args.column_name} over all invoices`);
    // The report above doesn't end the call: a number is returned even then.
    return { result: { kod: nextNumber(ctx, args) } };
  },
};
