import { Linking } from 'react-native';
import { WebView } from 'react-native-webview';

export interface HtmlViewProps {
  html: string;
  title: string;
}

/** A page that sends its forms, frames or whoever looks at it elsewhere would be another one than was given. */
const SECURITY_POLICY = `<meta http-equiv="Content-Security-Policy" content="frame-src 'none'; object-src 'none'; form-action 'none'">`;
const REFRESH_TAGS = /<meta[^>]*refresh[^>]*>/gi;

/** In letters of readable size, and smaller only where a page is wider than the screen. */
const prepareForPhone = (html: string) =>
  html
    .replace(REFRESH_TAGS, '')
    .replace(
      /^\s*(<!doctype[^>]*>)?/i,
      `$&<meta name="viewport" content="width=device-width">${SECURITY_POLICY}`,
    );

/** The page itself has no address. A link opens where its address can be seen. */
function openLinkOutside({ url }: { url: string }): boolean {
  if (/^(https?|mailto|tel):/i.test(url)) Linking.openURL(url).catch(() => {});
  return /^about:/i.test(url);
}

/** Pages come from mails and attachments: they may show what they like, and run nothing. */
export const HtmlView = ({ html }: HtmlViewProps) => (
  <WebView
    source={{ html: prepareForPhone(html) }}
    originWhitelist={['*']}
    onShouldStartLoadWithRequest={openLinkOutside}
    // Links to a window of their own are asked about like all others.
    setSupportMultipleWindows={false}
    javaScriptEnabled={false}
    allowFileAccess={false}
    style={{ flex: 1 }}
  />
);
