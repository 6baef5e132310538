/**
 * Everything a test or a person can do to the running server, as one JSON call: POST /demo with any of these members.
 *
 *   { fault: { method: 'scf_fatura_*', kind, times: 1, ms, text } }   for the next calls that match (times 0: until cleared)
 *     kind 'slow'     answers after `ms`                'silent'    never answers
 *          'cut'      does the work, then drops the connection in the middle of the answer
 *          'closed'   does the work, then closes the connection without a byte: a browser sends the call once more
 *          'refused'  202 with `errors` [text]          'failed'    501 with `msg` text
 *          'html'     a page instead of JSON, with HTTP status `status` (502)
 *          'lost'     401 INVALID_SESSION, and the login is gone
 *          'empty'    a success without rows
 *          `about: '_cdate'`: only those that name this field
 *   { logins: 'lost' }      every login is gone: the next call of each answers INVALID_SESSION
 *   { logins: 'taken' }     somebody else took the login over: a new login answers ALREADY_CONNECTED, once
 *   { clear: true }         no faults any more, the log is empty, clock, parameters and spellings are as usual
 *   { reset: true }         the company as on the first day (logins stay)
 *   { stock: 20000 }        so many stock cards
 *   { users: 400 }          so many users
 *   { odd: 'numbers' }      spells its answers otherwise: one of the kinds in replyVariants.ts, or a list of them
 *   { parameters: { 'sms.sms.cari_yenialici': 'E' } }   company parameters, for the next choice of company
 *   { clock: '2026-03-01 09:05' }   the server's time goes on from there
 *   { books: 2027 }         the office has opened that year's books: the default from now on
 *
 * GET /demo answers { faults, calls: [{ method, args, code, user }], unknown: ['method …', 'field …'] };
 * GET /demo?method=scf_fatura_ekle only the calls of that method ("*" stands for anything).
 * In the same process `startServer` returns the same: `server.set({ … })`, `server.calls('scf_fatura_*')`, and can hold calls:
 * `const go = server.hold('scf_fatura_*'); …; go();`
 */
import { writeJson } from './json.ts';

import type { ReplyVariant } from './replyVariants.ts';

export type Fault = {
  method?: string;
  field?: string;
  kind: 'slow' | 'silent' | 'cut' | 'closed' | 'refused' | 'failed' | 'html' | 'lost' | 'empty';
  times?: number;
  ms?: number;
  /** In place of `ms`. */
  until?: Promise<void>;
  text?: string;
  status?: number;
};
export type ServerSettings = {
  fault?: Fault;
  logins?: 'lost' | 'taken';
  clearSettings?: boolean;
  resetData?: boolean;
  productCount?: number;
  userCount?: number;
  clock?: string;
  openFiscalYear?: number;
  replyVariants?: ReplyVariant | readonly ReplyVariant[];
  parameters?: Record<string, string | number>;
};
export type LoggedCall = { method: string; args: Record<string, unknown>; code: unknown; user: string };

export const matchesMethod = (pattern: string | undefined, method: string) =>
  !pattern || new RegExp(`^${pattern.replaceAll('*', '.*')}$`).test(method);

export function createFaults() {
  let faults: Fault[] = [];
  return {
    list: () => faults,
    clear: () => {
      faults = [];
    },
    add(fault: Fault) {
      faults.push({ times: 1, ...fault });
    },
    /**
     * Calls that match wait until the answer is called: what is done meanwhile is done in time on any machine.
     * With `times` only the next ones do, and once they are all there, `list` no longer has this. `about`: as in a fault.
     */
    hold(method: string, times = 0, field?: string): () => void {
      let release = () => {};
      const until = new Promise<void>(resolve => {
        release = resolve;
      });
      const fault: Fault = { method, kind: 'slow', until, times, field };
      faults.push(fault);
      return () => {
        faults = faults.filter(one => one !== fault);
        release();
      };
    },
    /** The fault for this call; it is used up by it. */
    takeFor(method: string, args: Record<string, unknown>): Fault | undefined {
      const isMeant = ({ field }: Fault) => !field || writeJson(args).includes(`"${field}"`);
      const fault = faults.find(one => matchesMethod(one.method, method) && isMeant(one));
      if (fault?.times && --fault.times === 0) faults = faults.filter(one => one !== fault);
      return fault;
    },
  };
}

const buttons: [string, ServerSettings][] = [
  ['Her çağrı 3 saniye gecikir', { fault: { kind: 'slow', ms: 3000, times: 0 } }],
  ['Sonraki çağrı cevapsız kalır', { fault: { kind: 'silent' } }],
  ['Sonraki kayıt yapılır, bağlantı kopar', { fault: { kind: 'cut', method: '*_(ekle|guncelle|islem)' } }],
  ['Sonraki kayıt iki kez ulaşır', { fault: { kind: 'closed', method: '*_(ekle|guncelle|islem)' } }],
  ['Sonraki kayıt reddedilir', { fault: { kind: 'refused', method: '*_(ekle|guncelle|islem)' } }],
  ['Sonraki çağrı HTML döner', { fault: { kind: 'html' } }],
  ['Oturumlar düşer', { logins: 'lost' }],
  ['Oturumlar başkasına geçer', { logins: 'taken' }],
  ['20.000 stok kartı', { productCount: 20000 }],
  ['Arızaları kaldır', { clearSettings: true }],
  ['Baştan başla', { resetData: true }],
];

export const controlPage =
  () => `<!doctype html><html lang="tr"><meta charset="utf-8"><title>Deneme sunucusu</title>
<meta name="viewport" content="width=device-width"><style>body{font:16px sans-serif;max-width:40em;margin:2em auto;padding:0 1em}
button{display:block;width:100%;margin:.5em 0;padding:.8em;font:inherit}</style>
<h1>Deneme sunucusu</h1><p>Üye kodu: <b id="code"></b>, kullanıcı ve parola: <b>demo</b></p>
${buttons.map(([title, set]) => `<button data-set='${JSON.stringify(set)}'>${title}</button>`).join('\n')}
<pre id="state"></pre><script>
code.textContent = location.host;
const show = async () => { const s = await (await fetch('/demo')).json();
  state.textContent = JSON.stringify({ faults: s.faults, unknown: s.unknown }, null, 1) + '\\n' +
    s.calls.slice(-30).reverse().map(c => c.code + ' ' + c.method + ' ' + c.user).join('\\n'); };
for (const b of document.querySelectorAll('button'))
  b.onclick = async () => { await fetch('/demo', { method: 'POST', body: b.dataset.set }); show(); };
show(); setInterval(show, 3000);
</script></html>`;
