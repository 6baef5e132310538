/**
 * Runs in the measured page, and adds `bench` there. Its source text is sent to the browser, so it can't use imports.
 */
export function measureInPage() {
  const next = () =>
    new Promise<void>(resolve => {
      const { port1, port2 } = new MessageChannel();
      port1.onmessage = () => resolve();
      port2.postMessage(0);
    });
  const frame = () => new Promise<number>(resolve => requestAnimationFrame(resolve));
  const scroller = () =>
    [...document.querySelectorAll('[data-testid="list-page"] *, [data-testid="Kalemler"] *')].findLast(
      one =>
        one.scrollHeight > one.clientHeight + 50 &&
        one.clientHeight > 100 &&
        /auto|scroll/.test(getComputedStyle(one).overflowY),
    )!;

  const keys: number[] = [];
  let pressed = 0;
  window.addEventListener('beforeinput', () => (pressed = performance.now()), true);
  // React has drawn by now: it handles a key before the event reaches the window.
  window.addEventListener('input', () => {
    // Forces the layout that the browser would do before it paints.
    document.body.getBoundingClientRect();
    keys.push(performance.now() - pressed);
  });

  const bench = {
    /** Milliseconds from the navigation's begin to the first field on the page. */
    firstField: 0,
    /** When the app last got the text of an answer. */
    answered: 0,
    /** Returns how long each key press took until the page was laid out again, in milliseconds, and forgets them. */
    takeKeys: () => keys.splice(0),
    /** Does something and returns the milliseconds until a condition holds and has been painted. */
    async until(act: () => void, holds: () => unknown): Promise<number> {
      const began = performance.now();
      act();
      await new Promise<void>(resolve => {
        const check = () => {
          if (!holds()) return;
          watch.disconnect();
          resolve();
        };
        const watch = new MutationObserver(check);
        watch.observe(document, { subtree: true, childList: true, attributes: true, characterData: true });
        check();
      });
      await frame();
      await next();
      return performance.now() - began;
    },
    /** Returns how many elements the list has drawn. */
    elements: () => scroller().querySelectorAll('*').length,
    /** Scrolls the list to its end. */
    toEnd() {
      const list = scroller();
      list.scrollTop = list.scrollHeight;
      return list.scrollHeight;
    },
    /** Scrolls down the list and back. Returns the milliseconds between the frames. */
    async scroll(frames = 240, step = 160): Promise<number[]> {
      const list = scroller();
      list.scrollTop = 0;
      await frame();
      const times: number[] = [];
      let last = await frame();
      for (let at = 0; at < frames; at++) {
        list.scrollTop += at < frames / 2 ? step : -step;
        const now = await frame();
        times.push(now - last);
        last = now;
      }
      return times;
    },
  };
  Object.assign(globalThis, { bench });
  const { text } = Response.prototype;
  Response.prototype.text = async function () {
    const answer = await text.call(this);
    bench.answered = performance.now();
    return answer;
  };
  const watch = new MutationObserver(() => {
    if (!document.querySelector('input')) return;
    watch.disconnect();
    requestAnimationFrame(() => {
      bench.firstField = performance.now();
    });
  });
  watch.observe(document, { subtree: true, childList: true });
}
