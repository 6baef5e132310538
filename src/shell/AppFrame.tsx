import { type ReactNode, useEffect } from 'react';
import { KeyboardAvoidingView, StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { checkDayOnResume } from '@/core/newDay';
import { webservice } from '@/core/webservice';
import { askUser } from '@/ui/dialogs/dialogs';
import { useAutoFocus } from './autoFocus';
import { LoginNotices, startLoginNotices } from './LoginNotices';
import { WELCOME } from './login/loginTexts';
import { NuvInfoBar } from './NuvInfoBar';
import { NuvNotificationStack } from './NuvNotificationStack';
import { useTooltips } from './tooltips';

/** Draws what stays around all screens: info bar, notifications and questions about the login. */
export function AppFrame({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  useAutoFocus();
  useTooltips();
  useEffect(() => void startOnce(), []);
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.frame}>
      <StatusBar barStyle="light-content" />
      <View style={{ height: insets.top }} />
      <View role="main" style={[styles.screens, { marginLeft: insets.left, marginRight: insets.right }]}>
        {children}
      </View>
      <NuvInfoBar bottom={insets.bottom} />
      <NuvNotificationStack top={insets.top} />
      <LoginNotices />
    </KeyboardAvoidingView>
  );
}

let started = false;

/**
 * Shows the welcome text and starts what runs as long as the app does. Without a network warns the user in a dialog,
 * and waits until he closes it. Does nothing when called again.
 */
async function startOnce(): Promise<void> {
  if (started) return;
  started = true;
  infoPanel.updatePanel(WELCOME);
  startLoginNotices();
  checkDayOnResume();
  if (!(await webservice.networkState()))
    await askUser({ type: 'Warning', title: 'Bağlantı yok!', text: 'İnternet bağlantınızı kontrol edin.' });
}

const styles = StyleSheet.create({
  frame: { flex: 1, backgroundColor: colors.NAVIGATIONBARBACKGROUND },
  screens: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT, overflow: 'hidden' },
});
