/**
 * Changes the running server: what goes wrong, its clock, its data. A test calls `server.set({ … })`, anybody else sends the same as JSON by
 * POST /demo. These members can be set, also several at once. What isn't there, such as a misspelt method, is refused with a text that
 * names what there is:
 *
 *   { fault: { method: 'scf_fatura_*', kind, times: 1, ms, text } }   for the next calls that match; `times: 0` until `clearSettings`
 *     kind 'slow'     answers after `ms`                'silent'    never answers and does nothing
 *          'cut'      does the work, then drops the connection in the middle of the answer
 *          'closed'   does the work, then drops the connection before the answer: a browser sends the call once more
 *          'refused'  202 with `errors` [text]          'failed'    501 with `msg` text
 *          'html'     a page instead of JSON, with HTTP status `status` (502)
 *          'lost'     401 INVALID_SESSION, and the login has ended
 *          'empty'    a success without rows
 *          `field: '_cdate'`: only calls whose arguments have this field
 *   { logins: 'lost' }      ends all logins: the next call of each is answered by INVALID_SESSION
 *   { logins: 'taken' }     ends them, and refuses the next new login with ALREADY_CONNECTED
 *   { clearSettings: true } removes all faults and the log; clock, parameters and spelling are as usual
 *   { resetData: true }     both companies are as on their first day; logins stay
 *   { productCount: 20000 } adds products until the first company has so many
 *   { userCount: 400 }      adds users until it has so many
 *   { replyVariants: 'numbers' }   spells replies in another way: one of those in replyVariants.ts, or a list of them
 *   { parameters: { 'sms.sms.cari_yenialici': 'E' } }   company parameters, which the app reads when a company is chosen
 *   { clock: '2026-03-01 09:05' }   sets the server's clock, which goes on from there; '' is the real time
 *   { openFiscalYear: 2027 }   opens the books of another year, which becomes the default
 *
 * GET /demo answers { faults, calls: [{ method, args, code, user }], unknown: ['method …', 'field …'] }, and
 * GET /demo?method=scf_fatura_ekle only the calls of that method ("*" stands for anything). A test calls `server.calls('scf_fatura_*')`.
 * It can also make calls wait: `const release = server.hold('scf_fatura_*'); …; release();`
 */
import { writeJson } from './json.ts';
import type { ReplyVariant } from './replyVariants.ts';

const FAULT_KINDS = [
  'slow',
  'silent',
  'cut',
  'closed',
  'refused',
  'failed',
  'html',
  'lost',
  'empty',
] as const;

/** What goes wrong with the next calls. The head of this file lists the kinds. */
export type Fault = {
  /** Method, with "*" for anything; all methods if missing. */
  method?: string;
  /** Only for calls whose arguments have this field. */
  field?: string;
  kind: (typeof FAULT_KINDS)[number];
  /** How many calls it hits: 1 if missing, 0 until the faults are cleared. */
  times?: number;
  /** How long a slow answer takes; 3000 if missing. */
  ms?: number;
  /** Instead of `ms`: when a slow answer begins. */
  until?: Promise<void>;
  /** The reason of a refusal or failure. */
  text?: string;
  /** HTTP status of an HTML page; 502 if missing. */
  status?: number;
};
const FAULT_MEMBERS = [
  'method',
  'field',
  'kind',
  'times',
  'ms',
  'until',
  'text',
  'status',
] satisfies (keyof Fault)[];

/** What `server.set` takes. The head of this file explains each. */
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

/** Returns whether a method matches a pattern such as "scf_fatura_*". Everything matches undefined. */
export const matchesMethod = (pattern: string | undefined, method: string) =>
  !pattern || new RegExp(`^${pattern.replaceAll('*', '.*')}$`).test(method);

/**
 * Throws an error that names what there is, if a setting isn't among it: whoever has misspelt it would believe that it
 * was set.
 */
export function requireKnown(what: string, given: string, known: readonly string[]): void {
  if (!known.includes(given)) throw new Error(`Unknown ${what} "${given}". There are: ${known.join(', ')}`);
}

/** As `requireKnown`, for a method or a pattern. Of all methods it names those that begin like it. */
function requireMethod(pattern: string, methods: readonly string[]): void {
  if (methods.includes(pattern) || methods.some(method => matchesMethod(pattern, method))) return;
  let start = pattern;
  while (!methods.some(method => method.startsWith(start))) start = start.slice(0, -1);
  requireKnown(
    'method',
    pattern,
    methods.filter(method => method.startsWith(start)),
  );
}

/** Creates the list of faults that wait for calls. `methodNames` returns what the server can be called for. */
export function createFaults(methodNames: () => readonly string[]) {
  let faults: Fault[] = [];
  return {
    list: () => faults,
    clear: () => {
      faults = [];
    },
    /** Adds a fault for the next call that matches it. */
    add(fault: Fault) {
      for (const name of Object.keys(fault)) requireKnown('member of a fault', name, FAULT_MEMBERS);
      requireKnown('kind of fault', fault.kind, FAULT_KINDS);
      if (fault.method) requireMethod(fault.method, methodNames());
      faults.push({ times: 1, ...fault });
    },
    /**
     * Makes matching calls wait until the returned function is called: what is tested meanwhile is in time on any
     * machine. `times`: only so many calls, 0 is all; when they have come, `list` no longer has this fault.
     */
    hold(method: string, times = 0, field?: string): () => void {
      requireMethod(method, methodNames());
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
    /** Returns the fault for this call, and counts it as used. Undefined if there is none. */
    takeFor(method: string, args: Record<string, unknown>): Fault | undefined {
      const hasField = ({ field }: Fault) => !field || writeJson(args).includes(`"${field}"`);
      const fault = faults.find(one => matchesMethod(one.method, method) && hasField(one));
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

/** Returns the page with buttons that a browser shows at the server's address. */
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
