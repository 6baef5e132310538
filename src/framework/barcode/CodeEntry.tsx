import { type ReactNode, type Ref, type RefObject, useImperativeHandle, useRef, useState } from 'react';
import { type StyleProp, StyleSheet, View, type ViewStyle } from 'react-native';
import { colors } from '@/core/colors';
import type { Row } from '@/core/keys';
import { methods } from '@/core/methods';
import { decimalMark, isRetailCode } from '@/core/numbers';
import { decimalsFor } from '@/core/parameters';
import { translate } from '@/core/translate';
import { rowsOf, webservice } from '@/core/webservice';
import { NuvButton } from '@/ui/buttons/NuvButton';
import { type AskMeant, askMeant, askWhich } from '@/ui/fields/askMeant';
import { awaitMeant, onceMeant } from '@/ui/fields/editing';
import { NuvQuantityInput } from '@/ui/fields/NuvQuantityInput';
import { NuvTextInput, type TextHandle } from '@/ui/fields/NuvTextInput';
import { meaningsOf, readTyped } from '@/ui/fields/numberTyping';
import { useScannerFocus } from '@/ui/scanner/useScannerFocus';
import { confirmQuantity } from './usual';

export interface EntryHandle {
  /** A code that the camera has read. */
  take: (code: string) => void;
  /** Takes what was typed and not entered yet: whoever is done has typed it for this. */
  finish: () => void;
  /** The next code is for it. */
  focus?: () => void;
}

/** The goods that were read last. Their quantity can be typed as long as there are some. */
export interface Counted {
  readonly isCounted: boolean;
  /** What was typed for them on the screen's keys, and counts again if these digits belong to a code. */
  readonly quantity?: string;
  type: (quantity: string) => void;
}

interface Props {
  ref?: Ref<EntryHandle>;
  /** Of the code field: what it is called, and what stands in it where that is more exact. */
  label: string;
  placeholder?: string;
  testID: string;
  maxLength?: number;
  /** `rest`: it begins empty, which is as much as is left. */
  quantity: boolean | 'rest';
  /** Its codes are serials or lots: whatever a hand types can be one. */
  ofNumbers?: boolean;
  /** Codes go on counting with the quantity typed last. */
  keepsQuantity?: boolean;
  /** What digits stand for that a hand types after a scan; none: they are a code. */
  counted?: Counted;
  /** False: it was none. */
  onCode: (code: string, quantity: string) => boolean;
  /** In place of the button that takes the typed code. */
  button?: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/** A scanner needs no keyboard on the screen; whoever types opens it. */
export function KeyboardButton(p: {
  field: RefObject<TextHandle | null>;
  shown: boolean;
  onChange: (shown: boolean) => void;
}) {
  return (
    <NuvButton
      icon={p.shown ? 'keyboard' : 'keyboard-off'}
      label={translate._(p.shown ? 'Ekran klavyesini kapat' : 'Ekran klavyesini aç')}
      testID="barkod-input-keyboard"
      color={colors.BUTTONLIGHT}
      textColor={colors.BUTTONDARK}
      style={styles.button}
      onPress={() => {
        // The keyboard follows the field's next focus.
        p.field.current?.blur();
        p.onChange(!p.shown);
        setTimeout(() => p.field.current?.focus(), 100);
      }}
    />
  );
}

/** Before its next key a hand makes a longer pause than a scanner does, and a longer one when it is done. */
const HAND_MS = 300;
const DONE_MS = 1000;

/** Whoever has said which quantity he means isn't asked whether it is right. */
const which: AskMeant = (meanings, use) =>
  askMeant(meanings, meant => {
    confirmQuantity(meant);
    use(meant);
  });

/** What is longer belongs to a code: a lot can be called by its day, 240115. */
const QUANTITY = /^\d{1,5}([.,]\d{0,4})?$/;

/** Goods without a printed code have one like this, and so many pieces are counted, too. */
const SHORT_CODE = /^\d{3,5}$/;
/** Whoever has typed it goes on meanwhile. */
const LOOK_MS = 2000;

async function goodsCalled(text: string): Promise<string | undefined> {
  const args = { barkodtipi: 'BARKOD', barkodlist: [text] };
  const answer = await webservice.call<Row[]>(methods.barkodOku, args, { silent: true, ms: LOOK_MS });
  const goods = rowsOf(answer)?.[0]?.stokkart;
  return goods && `${translate._('Kod')}: ${goods.aciklama}`;
}

/**
 * Whether digits behind a scan are its quantity or a code: it is asked where there are such goods. `number`: what a lot's
 * or a serial's is called. Each can be one, as nobody knows those that come in.
 */
async function askCode(text: string, number?: string): Promise<'quantity' | 'code' | undefined> {
  const code = number ?? (await goodsCalled(text));
  if (!code) return 'quantity';
  const meant = await askWhich([
    [text, translate._('Miktar')],
    [text, code],
  ]);
  if (meant === 0) confirmQuantity(text);
  return (['quantity', 'code'] as const)[meant ?? -1];
}

/** What a hand has typed before the code that a scanner ends with. A pause in the middle of a shop code makes no quantity. */
function beforeCode(text: string, scanned = ''): string {
  const hand = scanned ? text.slice(0, text.lastIndexOf(scanned)) : text;
  return QUANTITY.test(hand) && (!isRetailCode(text) || isRetailCode(scanned)) ? hand : '';
}

/**
 * Where a hand scanner types. The focus begins in the code field and comes back to it: what is scanned is a code, however
 * much it looks like a quantity.
 */
export function CodeEntry({ ref, quantity, ...p }: Props) {
  const [code, setCode] = useState('');
  const usual = quantity === 'rest' ? '' : '1';
  const [many, setMany] = useState(usual);
  const [keyboard, setKeyboard] = useState(false);
  const codeField = useRef<TextHandle>(null);
  // A scanner types faster than a screen is drawn: what is sent is read from here.
  const typed = useRef({ code: '', count: usual });
  /** What the scanner has typed that the return key ends; whether the code before came from one. */
  const scanner = useRef<{ code?: string; wasLast?: boolean }>({});
  /** So much has been told of the goods before, while it is being typed. */
  const told = useRef('');
  const before = useRef('');
  const resting = useRef<ReturnType<typeof setTimeout>>(undefined);
  /** What a hand has typed and left there for a moment. */
  const rested = useRef('');
  const rules = { decimals: decimalsFor('miktar'), mark: decimalMark() };

  function type(change: Partial<{ code: string; count: string }>) {
    Object.assign(typed.current, change);
    setCode(typed.current.code);
    setMany(typed.current.count);
  }

  /** Takes what was typed out of the field. */
  function takeOut(): string {
    const { code: text } = typed.current;
    clearTimeout(resting.current);
    rested.current = '';
    if (text) type({ code: '' });
    return text;
  }

  /** Whoever has scanned and types digits, on a device's own keys, says how many there are. The screen's keyboard is for codes. */
  const isCount = (text: string) =>
    !!scanner.current.wasLast && !keyboard && !!p.counted?.isCounted && QUANTITY.test(text);

  function tell(quantity: string) {
    if (quantity === told.current) return;
    if (!told.current) before.current = p.counted?.quantity ?? '';
    p.counted?.type(quantity || before.current);
    told.current = quantity;
  }

  function write(text: string) {
    type({ code: text });
    clearTimeout(resting.current);
    const rest = meaningsOf(text, rules) ? DONE_MS : HAND_MS;
    // Where the device was busy, the next keys of a scanner are heard first.
    resting.current = setTimeout(() => {
      resting.current = setTimeout(() => {
        rested.current = text;
        onceMeant(() => typed.current.code === text && hear(text), true);
      }, 50);
    }, rest);
  }

  /** So far; the next digit may come. */
  function hear(text: string) {
    if (isCount(text) && meaningsOf(text, rules)) count(takeOut());
    else tell((isCount(text) && readTyped(text, rules)) || '');
  }

  function count(text: string) {
    const say = (quantity = '') => {
      tell(quantity);
      told.current = '';
    };
    const meanings = meaningsOf(text, rules);
    if (meanings) which(meanings, say);
    else say(readTyped(text, rules));
  }

  function enter(text: string, isScanned: boolean) {
    // What looked like a quantity was the beginning of a code.
    tell('');
    const [, many, code] = /^(\d{1,3}[.,]\d{3})(\s+\S.*)$/s.exec(text.trim()) ?? [];
    const meanings = many && meaningsOf(many, rules);
    let said = many && readTyped(many, rules);
    if (meanings) which(meanings, (meant = '1') => (said = meant));
    onceMeant(() => give(`${said?.replace('.', rules.mark) ?? ''}${code ?? text}`, isScanned), true);
  }

  function give(code: string, isScanned: boolean) {
    scanner.current = { wasLast: isScanned };
    const isTaken = p.onCode(code, quantity ? typed.current.count : '');
    if (isTaken && !p.keepsQuantity) type({ count: usual });
    codeField.current?.focus();
  }

  /** What comes meanwhile waits, in its turn. */
  async function countOrGive(text: string): Promise<boolean> {
    const meant = await askCode(text, p.ofNumbers ? translate._(p.label) : undefined);
    if (meant === 'quantity') tell(text);
    else tell('');
    told.current = '';
    if (meant === 'code') give(text, false);
    return !!meant;
  }

  function take(text: string) {
    const hand = takeOut();
    onceMeant(() => {
      if (isCount(hand)) count(hand);
      enter(text, true);
    }, true);
  }

  /** `isReturned`: with the return key, which enters a code as well as a quantity. */
  function finish(isReturned = false) {
    const { code: text } = typed.current;
    const { code } = scanner.current;
    scanner.current.code = undefined;
    if (!text.trim()) return;
    const hand = p.counted ? beforeCode(text, code) : '';
    // Only what has rested there before the scanner went on is a hand's.
    const hasRested = !code || !!meaningsOf(hand, rules) || rested.current === hand;
    takeOut();
    onceMeant(() => {
      if (!isCount(hand) || !hasRested) return enter(text, !!code);
      if (isReturned && !code && SHORT_CODE.test(hand)) return awaitMeant(countOrGive(hand));
      count(hand);
      if (code) enter(code, true);
    }, true);
  }
  useImperativeHandle(ref, () => ({ take, finish: () => finish(), focus: () => codeField.current?.focus() }));
  useScannerFocus(codeField, keys => {
    const codes = keys.split('\n');
    const begun = codes.pop()!;
    codes.forEach(take);
    if (!begun) return;
    type({ code: begun });
    codeField.current?.focus();
  });

  return (
    <View style={[styles.entry, p.style]}>
      {quantity ? (
        <NuvQuantityInput
          label="Miktar"
          hideLabel
          decimals={rules.decimals}
          least={0}
          value={many}
          placeholder={quantity === 'rest' ? 'Kalan' : undefined}
          onChange={text => type({ count: text ?? '' })}
          onSubmit={() => codeField.current?.focus()}
          onCode={take}
          askMeant={which}
          style={styles.quantity}
        />
      ) : null}
      <NuvTextInput
        ref={codeField}
        label={p.label}
        hideLabel
        placeholder={p.placeholder ?? p.label}
        upper={false}
        keepFocus
        showSoftInputOnFocus={keyboard}
        maxLength={p.maxLength ?? 64}
        value={code}
        onChange={text => write(text ?? '')}
        onDone={(text, _isScanned, code) => {
          scanner.current.code = code;
          // Whoever presses "Kaydet" right behind the last digit has typed it for this.
          if (!code) hear(text);
        }}
        onSubmit={() => finish(true)}
        testID={`${p.testID}-input`}
        style={styles.code}
      />
      <View style={styles.buttons}>
        <KeyboardButton field={codeField} shown={keyboard} onChange={setKeyboard} />
        {p.button ?? (
          <NuvButton
            icon="arrow-forward"
            label={translate._('Ekle')}
            testID={`${p.testID}-submit`}
            style={styles.button}
            onPress={() => enter(takeOut(), false)}
          />
        )}
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  // In a dialog on a small phone the buttons go below: a code wants to be read.
  entry: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', gap: 6 },
  quantity: { width: 72, marginBottom: 0 },
  code: { flexGrow: 1, flexShrink: 1, flexBasis: 100, marginBottom: 0 },
  buttons: { flexDirection: 'row', gap: 6 },
  button: { minWidth: 46, paddingHorizontal: 4 },
});
