import { Linking } from 'react-native';
import { WebView } from 'react-native-webview';

export interface HtmlViewProps {
  html: string;
  title: string;
}

/** Keeps a page from loading other pages into itself or sending forms. */
const SECURITY_POLICY = `<meta http-equiv="Content-Security-Policy" content="frame-src 'none'; object-src 'none'; form-action 'none'">`;
/** Tags with which a page leads to another one by itself. */
const REFRESH_TAGS = /<meta[^>]*refresh[^>]*>/gi;

/**
 * Returns the page's HTML, changed so that it is as wide as the screen and readable. It can no longer lead to another
 * page by itself, load others into itself or send forms.
 */
const prepareForPhone = (html: string): string =>
  html
    .replace(REFRESH_TAGS, '')
    .replace(
      /^\s*(<!doctype[^>]*>)?/i,
      `$&<meta name="viewport" content="width=device-width">${SECURITY_POLICY}`,
    );

/**
 * Decides whether the view may load an address: only the page itself. Opens web, mail and phone links in their own
 * apps.
 */
function openLinkOutside({ url }: { url: string }): boolean {
  if (/^(https?|mailto|tel):/i.test(url)) Linking.openURL(url).catch(() => {});
  return /^about:/i.test(url);
}

/** Shows a page from a mail or attachment. It can't run scripts, and its links open outside the app. */
export const HtmlView = ({ html }: HtmlViewProps) => (
  <WebView
    source={{ html: prepareForPhone(html) }}
    originWhitelist={['*']}
    onShouldStartLoadWithRequest={openLinkOutside}
    // Without this, links that open a new window wouldn't reach `openLinkOutside`.
    setSupportMultipleWindows={false}
    javaScriptEnabled={false}
    allowFileAccess={false}
    style={{ flex: 1 }}
  />
);
