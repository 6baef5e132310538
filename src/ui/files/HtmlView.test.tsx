/*
 * Renders the view with a page that leads to an address by itself, then asks the handler given to
 * the mocked WebView about that address.
 */
import { render } from '@testing-library/react-native';
import { Linking } from 'react-native';
import { WebView } from 'react-native-webview';
import { HtmlView } from './HtmlView';

jest.mock('react-native-webview', () => ({ WebView: jest.fn(() => null) }));

test.each<[url: string, stays: boolean, opens: number]>([
  ['about:blank', true, 0],
  ['https://magaza.example/teklif', false, 1],
  ['mailto:satis@magaza.example', false, 1],
  ['data:text/html,x', false, 0],
  ['file:///data/x', false, 0],
])('the view of an attachment loads nothing else: %s', async (url, stays, opens) => {
  // Must return a promise, since the handler calls `catch` on it.
  const open = jest.spyOn(Linking, 'openURL').mockClear().mockResolvedValue(undefined);
  // Capitals, and `http-equiv` behind the address, try the removal in another case and order.
  const leads = `<META content="0;url=${url}" http-equiv='Refresh'>`;
  await render(<HtmlView title="x" html={`<!doctype html>${leads}<p>Teklif`} />);
  const { source, onShouldStartLoadWithRequest: asks } = jest.mocked(WebView).mock.lastCall![0];
  expect(asks!({ url } as never)).toBe(stays);
  expect(open).toHaveBeenCalledTimes(opens);
  expect((source as { html: string }).html).not.toContain(url);
});
