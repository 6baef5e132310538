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

/** Draws the open dialogs above its children. Stands once around the whole app. */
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

/** Free space around a dialog. */
const MARGIN = 16;

/** Draws one layer on a dark background, which takes the taps outside. */
function LayerView({ layer, isCovered }: { layer: Layer; isCovered: boolean }) {
  const insets = useContext(SafeAreaInsetsContext);
  const box = useRef<ComponentRef<typeof View>>(null);
  const outsideTapHandler = useRef<() => void>(null);
  /** Closes the layer without an answer, or does what its content has set by `useOutsideTap`. */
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

/** Keeps clicks and the focus of a browser away from a view that is covered. Does nothing on a device. */
function useInert(view: ViewRef, isInert: boolean): void {
  useEffect(() => {
    if (Platform.OS === 'web' && view.current) (view.current as unknown as HTMLElement).inert = isInert;
  }, [view, isInert]);
}

interface FocusPosition {
  element: HTMLElement;
  /** How many characters follow the cursor; undefined unless the user is writing. */
  charactersAfterCursor?: number;
}

/**
 * Returns the browser's focused element and, for an input without selected text, how many characters follow the cursor.
 * Undefined if nothing has the focus. Moves nothing.
 */
function currentFocus(): FocusPosition | undefined {
  const element = document.activeElement as HTMLInputElement | null;
  if (!element || element === document.body) return undefined;
  const { value, selectionStart: start, selectionEnd: end } = element;
  if (keyStreamOfField.has(element)) return { element, charactersAfterCursor: 0 };
  // Selected text is to be replaced, so it has no cursor to restore.
  const isWriting = value && typeof start === 'number' && start === end;
  return { element, charactersAfterCursor: isWriting ? value.length - start : undefined };
}

/**
 * Covers a form that is being sent. The focus doesn't return to its inputs then: what is typed would be lost, and
 * Return would open a list.
 */
const SAVING_OVERLAY = '[data-testid=form-saving]';
/** How often to check whether the form is sent, to give the focus back to its button. */
const SAVING_CHECK_MS = 100;

/** Where the focus was before the dialog that is just closing, because the next one may open in the same moment. */
let focusBeforeClosedDialog: FocusPosition | undefined;

/**
 * Gives the browser's focus to the dialog itself, so that the return key after a scanned code presses no button. Return
 * pressed by the user presses the first button if `returnConfirms`. After the dialog the focus goes back, unless
 * something else has it. Does nothing on a device.
 */
function useDialogFocus(view: ViewRef, returnConfirms: boolean): void {
  // Read while drawing, because a field in the dialog may take the focus before any effect runs.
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
      /** Gives the focus back, with the same cursor. Waits while a form is being sent. */
      const restoreFocus = () => {
        const isSaving = document.querySelector(SAVING_OVERLAY) !== null;
        // Focusing an input would open a phone's keyboard over the reason why the save was refused.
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
        // An input selects its text when it gets the focus: the next key would replace what the user was writing. And older
        // browsers would put the rest of a scanned code before its beginning.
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
