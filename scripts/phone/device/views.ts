/**
 * Replaces the native side of React Native's renderer (`nativeFabricUIManager`): keeps the tree of views and computes
 * their layout as a phone does. For what the renderer expects see
 * react-native/Libraries/ReactNative/FabricUIManager.js.
 */
import { clock } from './clock.ts';
import {
  calculateLayout,
  createNode,
  hasSameStyle,
  setSize,
  setStyle,
  setText,
  type YogaNode,
} from './layout.ts';

export interface View {
  tag: number;
  kind: string;
  props: Record<string, any>;
  children: View[];
  /** React's object for this view, to which events are sent. */
  handle: unknown;
}
export interface Rect {
  x: number;
  y: number;
  width: number;
  height: number;
}
/** A view on the screen: its latest state, and its place in the view around it. */
interface Place {
  view: View;
  node: YogaNode;
  parent?: Place;
  frame: Rect;
}

const TEXTS = ['RCTText', 'RCTVirtualText', 'RCTSelectableText'];
const SWITCHES: Record<string, [number, number]> = { AndroidSwitch: [48, 28], RCTSwitch: [51, 31] };
const NOWHERE: Rect = { x: 0, y: 0, width: 0, height: 0 };
const isInput = ({ kind }: View) => kind.includes('TextInput');

export const textOf = ({ kind, props, children }: View): string =>
  kind === 'RCTRawText' ? String(props.text) : children.map(textOf).join('');

/** `hasFile` tells whether a file exists that a native view is to show. */
export function createViews(
  window: { width: number; height: number },
  report: (fault: string) => void,
  hasFile: (address: string) => boolean,
) {
  const roots = new Map<number, { children: View[]; node: YogaNode }>();
  const places = new Map<number, Place>();
  let dispatch: (handle: unknown, type: string, event: object) => void = () => {};
  let planned: NodeJS.Immediate | undefined;
  /** How many milliseconds the next render takes by the phone's clock. */
  let slowness = 0;

  const copy = (view: View, children: View[], props?: object): View => ({
    ...view,
    children,
    props: props ? { ...view.props, ...props } : view.props,
  });

  function removeView({ tag, children }: View): void {
    children.forEach(removeView);
    places.get(tag)?.node.free();
    places.delete(tag);
  }

  function updateChildren(node: YogaNode, before: View[], children: View[], parent?: Place): void {
    const nodes = children.map(child => updateView(child, parent));
    if (before.length === children.length && before.every(({ tag }, at) => tag === children[at]!.tag)) return;
    while (node.getChildCount()) node.removeChild(node.getChild(0));
    for (const [at, child] of nodes.entries()) node.insertChild(child, at);
    const kept = new Set(children.map(child => child.tag));
    for (const child of before) if (!kept.has(child.tag)) removeView(child);
  }

  /**
   * Updates a view's layout node and those of its children. Skips unchanged views: React hands over the same object for
   * them.
   */
  function updateView(view: View, parent?: Place): YogaNode {
    const known = places.get(view.tag);
    const place: Place = known ?? { view, node: createNode(), frame: NOWHERE };
    places.set(view.tag, place);
    place.parent = parent;
    if (known?.view === view) return place.node;
    const { node } = place;
    const { kind, props } = view;
    if (!known || !hasSameStyle(known.view.props, props)) setStyle(node, props);
    if (kind === 'RNPdfRendererView' && known?.view.props.params !== props.params) readPdf(view);
    if (kind === 'RCTRawText') report(`text outside <Text>: ${props.text}`);
    else if (TEXTS.includes(kind)) setText(node, textOf(view), props);
    else if (isInput(view)) setText(node, ' ', props);
    else if (SWITCHES[kind]) setSize(node, ...SWITCHES[kind]);
    else updateChildren(node, known?.view.children ?? [], view.children, place);
    place.view = view;
    return node;
  }

  /** Reports a missing PDF file: the native view itself says only that there is an error. */
  function readPdf(view: View): void {
    const { source } = view.props.params;
    if (!source || hasFile(source)) return;
    report(`there is no PDF at ${source}`);
    setImmediate(() => send(view, 'topError'));
  }

  function updateFrames(view: View, events: (() => void)[]): void {
    const place = places.get(view.tag);
    if (!place?.node.hasNewLayout()) return;
    place.node.markLayoutSeen();
    const { left: x, top: y, width, height } = place.node.getComputedLayout();
    const { frame } = place;
    if (frame.x !== x || frame.y !== y || frame.width !== width || frame.height !== height) {
      place.frame = { x, y, width, height };
      if (view.props.onLayout) events.push(() => send(view, 'topLayout', { layout: place.frame }));
    }
    for (const child of view.children) updateFrames(child, events);
  }

  function layOut(): void {
    if (!planned) return;
    clearImmediate(planned);
    planned = undefined;
    const events: (() => void)[] = [];
    for (const { node, children } of roots.values()) {
      calculateLayout(node, window.width, window.height);
      for (const child of children) updateFrames(child, events);
    }
    setImmediate(() => {
      for (const event of events) event();
    });
  }

  /** Sends an event to a view. Key events have no time of their own on phones: the app only knows when they arrive. */
  function send(view: View, type: string, event: object = {}): void {
    dispatch(view.handle, type, { target: view.tag, ...event });
  }

  /** Returns a view's place in the window. All 0 if it isn't on the screen. */
  function rectOf({ tag }: View): Rect {
    layOut();
    const place = places.get(tag);
    if (!place) return NOWHERE;
    let { x, y } = place.frame;
    for (let above = place.parent; above; above = above.parent) {
      x += above.frame.x;
      y += above.frame.y;
    }
    return { ...place.frame, x, y };
  }

  /** Returns the part of a view that isn't scrolled out of sight. Its height is 0 if nothing is visible. */
  function visibleRect(view: View): Rect {
    const rect = rectOf(view);
    let [top, bottom] = [rect.y, rect.y + rect.height];
    for (let around = places.get(view.tag)?.parent; around; around = around.parent)
      if (/hidden|scroll/.test(around.view.props.overflow)) {
        const { y, height } = rectOf(around.view);
        top = Math.max(top, y);
        bottom = Math.min(bottom, y + height);
      }
    return { ...rect, y: top, height: Math.max(0, bottom - top) };
  }

  const commands: Record<string, (view: View, ...args: any[]) => void> = {
    focus: view => send(view, 'topFocus'),
    blur: view => send(view, 'topBlur'),
  };

  const manager = {
    createNode: (tag: number, kind: string, _root: number, props: object | null, handle: unknown): View => ({
      tag,
      kind,
      props: props ?? {},
      children: [],
      handle,
    }),
    cloneNode: (view: View) => copy(view, view.children.slice()),
    cloneNodeWithNewChildren: (view: View) => copy(view, []),
    cloneNodeWithNewProps: (view: View, props: object) => copy(view, view.children.slice(), props),
    cloneNodeWithNewChildrenAndProps: (view: View, props: object) => copy(view, [], props),
    appendChild: (parent: View, child: View) => {
      parent.children.push(child);
      return parent;
    },
    createChildSet: () => [] as View[],
    appendChildToSet: (set: View[], child: View) => void set.push(child),
    completeRoot(tag: number, children: View[]) {
      if (slowness) clock.setTo(clock.now() + slowness);
      slowness = 0;
      const root = roots.get(tag) ?? { children: [], node: createNode() };
      updateChildren(root.node, root.children, children);
      root.children = children;
      if (children.length) roots.set(tag, root);
      else roots.delete(tag);
      planned ??= setImmediate(layOut);
    },
    registerEventHandler: (handler: typeof dispatch) => {
      dispatch = handler;
    },
    dispatchCommand: (view: View, command: string, args: unknown[]) => commands[command]?.(view, ...args),
    setNativeProps() {},
    setIsJSResponder() {},
    sendAccessibilityEvent() {},
    configureNextLayoutAnimation: (_: object, done: () => void) => void setImmediate(done),
    findShadowNodeByTag_DEPRECATED: (tag: number) => places.get(tag)?.view,
    unstable_DefaultEventPriority: 0,
    unstable_DiscreteEventPriority: 1,
    unstable_ContinuousEventPriority: 2,
    unstable_IdleEventPriority: 3,
    unstable_getCurrentEventPriority: () => 0,
  };
  const above = (view: View, other: View): boolean => {
    for (let at = places.get(other.tag)?.parent; at; at = at.parent)
      if (at.view.tag === view.tag) return true;
    return false;
  };
  const flat = ({ x, y, width, height }: Rect) => [x, y, width, height] as const;
  /** The native module for measuring a view by its `ref`. */
  const dom = {
    getParentNode: (view: View) => places.get(view.tag)?.parent?.view.handle,
    isConnected: (view: View) => places.has(view.tag),
    /** Returns what the DOM's method does: 16 if `other` is inside `view`, 8 if around it, otherwise 4. */
    compareDocumentPosition: (view: View, other: View) =>
      above(view, other) ? 16 : above(other, view) ? 8 : 4,
    getBoundingClientRect: (view: View) => flat(rectOf(view)),
    measureInWindow: (view: View, done: (...rect: number[]) => void) => done(...flat(rectOf(view))),
    measure(view: View, done: (...rect: number[]) => void) {
      const { x, y } = rectOf(view);
      done(...flat(places.get(view.tag)?.frame ?? NOWHERE), x, y);
    },
    setNativeProps() {},
  };
  const delayNextRender = (ms: number) => {
    slowness = ms;
  };
  return { roots, manager, dom, rectOf, visible: visibleRect, send, slowDown: delayNextRender };
}
