import {
  type ComponentRef,
  type ReactNode,
  type RefObject,
  useContext,
  useEffect,
  useRef,
  useState,
} from 'react';
import { KeyboardAvoidingView, Platform, Pressable, StyleSheet, View } from 'react-native';
import { SafeAreaInsetsContext } from 'react-native-safe-area-context';
import { useBackHandler, useFrontScreenId } from '@/core/navigation';
import { translate } from '@/core/translate';
import { EAR, WRITES } from '../fields/editing';
import { listenToKeys } from '../fields/keys';
import { askedNow, awaitCode, codeFields, hearIn, hearKeys, isAnswer } from '../scanner/hearing';
import { BUTTONS } from './DialogBox';
import { useFirstMoment } from './firstMoment';
import { type Layer, layers, useLayers } from './layers';
import { Beside, Sheet } from './Sheet';

type ViewRef = RefObject<ComponentRef<typeof View> | null>;

/** Stands once around the whole app and draws the open dialogs above it. */
export function DialogHost({ children }: { children?: ReactNode }) {
  const open = useLayers();
  const app = useRef<ComponentRef<typeof View>>(null);
  const covered = open.length > 0;
  useBackHandler(layers.leaveTop, covered);
  useInert(app, covered);
  useEffect(listenToKeys, []);
  useEffect(hearKeys, []);
  const screen = useFrontScreenId();
  const isFirstMoment = useFirstMoment(open.at(-1)?.id ?? screen);
  return (
    <View style={styles.fill}>
      <View
        ref={app}
        style={styles.fill}
        importantForAccessibility={covered ? 'no-hide-descendants' : 'auto'}
      >
        {children}
      </View>
      {open.map((layer, at) => (
        <LayerView key={layer.id} layer={layer} covered={at < open.length - 1} />
      ))}
      {isFirstMoment ? <View aria-hidden collapsable={false} style={styles.shield} /> : null}
    </View>
  );
}

/** What is left free around a dialog. */
const EDGE = 16;

function LayerView({ layer, covered }: { layer: Layer; covered: boolean }) {
  const insets = useContext(SafeAreaInsetsContext);
  const box = useRef<ComponentRef<typeof View>>(null);
  const beside = useRef<() => void>(null);
  const touchBeside = () => (beside.current ?? layer.leave)();
  useInert(box, covered);
  useFocusInside(box, layer.question && !layer.low);
  return (
    <View
      ref={box}
      role="dialog"
      aria-modal={!covered}
      accessibilityViewIsModal={!covered}
      accessibilityLabel={translate._(layer.title)}
      importantForAccessibility={covered ? 'no-hide-descendants' : 'yes'}
      tabIndex={-1}
      onAccessibilityEscape={layer.leave}
      style={styles.layer}
    >
      <Pressable
        accessible={false}
        focusable={false}
        tabIndex={-1}
        importantForAccessibility="no"
        aria-hidden
        style={styles.over}
        onPress={layer.tapBeside ? touchBeside : undefined}
      />
      <View
        pointerEvents="box-none"
        style={[
          styles.place,
          { paddingTop: (insets?.top ?? 0) + EDGE, paddingBottom: (insets?.bottom ?? 0) + EDGE },
        ]}
      >
        <KeyboardAvoidingView
          behavior="padding"
          keyboardVerticalOffset={EDGE}
          pointerEvents="box-none"
          style={[styles.free, layer.low && styles.low]}
        >
          <Beside value={beside}>
            {layer.low && layer.tapBeside ? <Sheet leave={touchBeside}>{layer.draw()}</Sheet> : layer.draw()}
          </Beside>
        </KeyboardAvoidingView>
      </View>
    </View>
  );
}

/** In a browser, what lies behind takes neither clicks nor the focus. */
function useInert(view: ViewRef, inert: boolean) {
  useEffect(() => {
    if (Platform.OS === 'web' && view.current) (view.current as unknown as HTMLElement).inert = inert;
  }, [view, inert]);
}

interface Place {
  element: HTMLElement;
  /** In the middle of writing: how much of the text stands behind the cursor. */
  behind?: number;
}

function placeNow(): Place | undefined {
  const element = document.activeElement as HTMLInputElement | null;
  if (!element || element === document.body) return undefined;
  const { value, selectionStart: start, selectionEnd: end } = element;
  if (codeFields.has(element)) return { element, behind: 0 };
  // A text that is selected is to be replaced.
  const isWriting = value && typeof start === 'number' && start === end;
  return { element, behind: isWriting ? value.length - start : undefined };
}

/** Over a form that is on its way to the server: what was typed into it now would be lost, and Return would open a list in it. */
const SAVING = '[data-testid=form-saving]';
/** Who was on a button goes on there once that is over. */
const SAVING_MS = 100;

/** Where the focus was before a dialog that is just closing: the next one may open in the same moment. */
let left: Place | undefined;

/**
 * In a browser the focus goes to the dialog itself, not to its first button: the return key at the end of a
 * scanned code must not answer a question. The code goes on into the field it was meant for, as it does on a device.
 * Return by itself is a person's yes. Afterwards the focus goes back to where it was.
 */
function useFocusInside(view: ViewRef, returnConfirms: boolean) {
  // A field in it may take the focus by itself before anything else runs.
  const [place] = useState(() => (Platform.OS === 'web' ? placeNow() : undefined));
  useEffect(() => {
    if (Platform.OS !== 'web') return;
    const element = view.current as unknown as HTMLElement;
    const from = place?.element.isConnected ? place : left;
    hearIn(element);
    if (!element.contains(document.activeElement)) element.focus({ preventScroll: true });
    askedNow();
    const answer = (event: KeyboardEvent) => {
      const target = event.target as HTMLElement;
      if ((target !== element && !target.matches(EAR)) || event.key !== 'Enter') return;
      event.preventDefault();
      if (returnConfirms && !event.repeat && isAnswer())
        element.querySelector<HTMLElement>(`[data-testid="${BUTTONS}"] button`)?.click();
    };
    element.addEventListener('keydown', answer);
    return () => {
      element.removeEventListener('keydown', answer);
      left = from;
      const goBack = () => {
        const isSaving = document.querySelector(SAVING) !== null;
        // Entering a text would open a phone's keyboard over the reason why it was refused.
        if (isSaving && !from?.element.matches(WRITES)) return void setTimeout(goBack, SAVING_MS);
        left = undefined;
        if (!from || isSaving || (document.activeElement && document.activeElement !== document.body)) return;
        const { element, behind } = from;
        element.focus({ preventScroll: true });
        awaitCode();
        if (behind === undefined) return;
        // A line selects its text when it is entered: the next key would replace what was being written. And older browsers
        // would put the rest of a code before the part that came meanwhile.
        queueMicrotask(() => {
          const box = element as HTMLInputElement;
          const at = Math.max(0, box.value.length - behind);
          box.setSelectionRange(at, at);
        });
      };
      // The app behind is still inert while this runs.
      setTimeout(goBack);
    };
  }, [view, returnConfirms, place]);
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  over: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0 },
  shield: { position: 'absolute', top: 0, right: 0, bottom: 0, left: 0, zIndex: 20 },
  layer: {
    position: 'absolute',
    top: 0,
    right: 0,
    bottom: 0,
    left: 0,
    zIndex: 10,
    backgroundColor: 'rgba(0, 0, 0, 0.5)',
    outlineWidth: 0,
    outlineStyle: 'solid',
  },
  // On a device the keyboard's view has no padding but its own: what the system draws over is kept free around it.
  place: { flex: 1, paddingHorizontal: EDGE },
  free: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  low: { justifyContent: 'flex-end' },
});
