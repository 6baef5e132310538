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
import { enableKeyboardNavigation } from '@/ui/fields/keyboardNavigation';
import {
  focusCodeField,
  isReturnKeyAnAnswer,
  keyStreamOfField,
  listenInDialog,
  noteQuestionFocused,
  routeKeys,
} from '@/ui/scanner/keyRouting';
import { HIDDEN_SCAN_INPUT, TEXT_INPUTS } from '../fields/editing';
import { BUTTONS_TEST_ID } from './DialogBox';
import { type Layer, layers, useOpenLayers } from './layers';
import { OutsideTapHandler, Sheet } from './Sheet';
import { useIsJustOpened } from './useIsJustOpened';

type ViewRef = RefObject<ComponentRef<typeof View> | null>;

/** Stands once around the whole app and draws the open dialogs above it. */
export function DialogHost({ children }: { children?: ReactNode }) {
  const open = useOpenLayers();
  const app = useRef<ComponentRef<typeof View>>(null);
  const isCovered = open.length > 0;
  useBackHandler(layers.leaveTop, isCovered);
  useInert(app, isCovered);
  useEffect(enableKeyboardNavigation, []);
  useEffect(routeKeys, []);
  const screen = useFrontScreenId();
  const isJustOpened = useIsJustOpened(open.at(-1)?.id ?? screen);
  return (
    <View style={styles.fill}>
      <View
        ref={app}
        style={styles.fill}
        importantForAccessibility={isCovered ? 'no-hide-descendants' : 'auto'}
      >
        {children}
      </View>
      {open.map((layer, at) => (
        <LayerView key={layer.id} layer={layer} isCovered={at < open.length - 1} />
      ))}
      {isJustOpened ? <View aria-hidden collapsable={false} style={styles.shield} /> : null}
    </View>
  );
}

/** What is left free around a dialog. */
const MARGIN = 16;

function LayerView({ layer, isCovered }: { layer: Layer; isCovered: boolean }) {
  const insets = useContext(SafeAreaInsetsContext);
  const box = useRef<ComponentRef<typeof View>>(null);
  const outsideTapHandler = useRef<() => void>(null);
  const onOutsideTap = () => (outsideTapHandler.current ?? layer.leave)();
  useInert(box, isCovered);
  useDialogFocus(box, layer.isQuestion && !layer.isSheet);
  return (
    <View
      ref={box}
      role="dialog"
      aria-modal={!isCovered}
      accessibilityViewIsModal={!isCovered}
      accessibilityLabel={translate._(layer.title)}
      importantForAccessibility={isCovered ? 'no-hide-descendants' : 'yes'}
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
        onPress={layer.closesOnOutsideTap ? onOutsideTap : undefined}
      />
      <View
        pointerEvents="box-none"
        style={[
          styles.place,
          { paddingTop: (insets?.top ?? 0) + MARGIN, paddingBottom: (insets?.bottom ?? 0) + MARGIN },
        ]}
      >
        <KeyboardAvoidingView
          behavior="padding"
          keyboardVerticalOffset={MARGIN}
          pointerEvents="box-none"
          style={[styles.free, layer.isSheet && styles.low]}
        >
          <OutsideTapHandler value={outsideTapHandler}>
            {layer.isSheet && layer.closesOnOutsideTap ? (
              <Sheet onClose={onOutsideTap}>{layer.render()}</Sheet>
            ) : (
              layer.render()
            )}
          </OutsideTapHandler>
        </KeyboardAvoidingView>
      </View>
    </View>
  );
}

/** In a browser, what lies behind takes neither clicks nor the focus. */
function useInert(view: ViewRef, isInert: boolean) {
  useEffect(() => {
    if (Platform.OS === 'web' && view.current) (view.current as unknown as HTMLElement).inert = isInert;
  }, [view, isInert]);
}

interface FocusPosition {
  element: HTMLElement;
  /** In the middle of writing: how much of the text stands behind the cursor. */
  charactersAfterCursor?: number;
}

function currentFocus(): FocusPosition | undefined {
  const element = document.activeElement as HTMLInputElement | null;
  if (!element || element === document.body) return undefined;
  const { value, selectionStart: start, selectionEnd: end } = element;
  if (keyStreamOfField.has(element)) return { element, charactersAfterCursor: 0 };
  // A text that is selected is to be replaced.
  const isWriting = value && typeof start === 'number' && start === end;
  return { element, charactersAfterCursor: isWriting ? value.length - start : undefined };
}

/** Over a form that is on its way to the server: what was typed into it now would be lost, and Return would open a list in it. */
const SAVING_OVERLAY = '[data-testid=form-saving]';
/** Who was on a button goes on there once that is over. */
const SAVING_CHECK_MS = 100;

/** Where the focus was before a dialog that is just closing: the next one may open in the same moment. */
let focusBeforeClosedDialog: FocusPosition | undefined;

/**
 * In a browser the focus goes to the dialog itself, not to its first button: the return key at the end of a
 * scanned code must not answer a question. The code goes on into the field it was meant for, as it does on a device.
 * Return by itself is a person's yes. Afterwards the focus goes back to where it was.
 */
function useDialogFocus(view: ViewRef, returnConfirms: boolean) {
  // A field in it may take the focus by itself before anything else runs.
  const [focusAtOpening] = useState(() => (Platform.OS === 'web' ? currentFocus() : undefined));
  useEffect(() => {
    if (Platform.OS !== 'web') return;
    const element = view.current as unknown as HTMLElement;
    const previousFocus = focusAtOpening?.element.isConnected ? focusAtOpening : focusBeforeClosedDialog;
    listenInDialog(element);
    if (!element.contains(document.activeElement)) element.focus({ preventScroll: true });
    noteQuestionFocused();
    const onKeyDown = (event: KeyboardEvent) => {
      const target = event.target as HTMLElement;
      if ((target !== element && !target.matches(HIDDEN_SCAN_INPUT)) || event.key !== 'Enter') return;
      event.preventDefault();
      if (returnConfirms && !event.repeat && isReturnKeyAnAnswer())
        element.querySelector<HTMLElement>(`[data-testid="${BUTTONS_TEST_ID}"] button`)?.click();
    };
    element.addEventListener('keydown', onKeyDown);
    return () => {
      element.removeEventListener('keydown', onKeyDown);
      focusBeforeClosedDialog = previousFocus;
      const restoreFocus = () => {
        const isSaving = document.querySelector(SAVING_OVERLAY) !== null;
        // Entering a text would open a phone's keyboard over the reason why it was refused.
        if (isSaving && !previousFocus?.element.matches(TEXT_INPUTS))
          return void setTimeout(restoreFocus, SAVING_CHECK_MS);
        focusBeforeClosedDialog = undefined;
        if (
          !previousFocus ||
          isSaving ||
          (document.activeElement && document.activeElement !== document.body)
        )
          return;
        const { element, charactersAfterCursor } = previousFocus;
        element.focus({ preventScroll: true });
        focusCodeField();
        if (charactersAfterCursor === undefined) return;
        // A line selects its text when it is entered: the next key would replace what was being written. And older browsers
        // would put the rest of a code before the part that came meanwhile.
        queueMicrotask(() => {
          const box = element as HTMLInputElement;
          const at = Math.max(0, box.value.length - charactersAfterCursor);
          box.setSelectionRange(at, at);
        });
      };
      // The app behind is still inert while this runs.
      setTimeout(restoreFocus);
    };
  }, [view, returnConfirms, focusAtOpening]);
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
  place: { flex: 1, paddingHorizontal: MARGIN },
  free: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  low: { justifyContent: 'flex-end' },
});
