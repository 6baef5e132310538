import { type ReactNode, useEffect } from 'react';
import { KeyboardAvoidingView, StatusBar, StyleSheet, View } from 'react-native';
import { useSafeAreaInsets } from 'react-native-safe-area-context';
import { colors } from '@/core/colors';
import { infoPanel } from '@/core/infoPanel';
import { checkDayOnResume } from '@/core/newDay';
import { webservice } from '@/core/webservice';
import { askUser } from '@/ui/dialogs/dialogs';
import { useFocusPlace } from './autoFocus';
import { WELCOME } from './login/words';
import { NuvInfoBar } from './NuvInfoBar';
import { NuvNotificationStack } from './NuvNotificationStack';
import { followSession, SessionNotices } from './SessionNotices';

/** Around all screens: what stays while they come and go. */
export function AppFrame({ children }: { children: ReactNode }) {
  const insets = useSafeAreaInsets();
  useFocusPlace();
  useEffect(() => void start(), []);
  return (
    <KeyboardAvoidingView behavior="padding" style={styles.frame}>
      <StatusBar barStyle="light-content" />
      <View style={{ height: insets.top }} />
      <View role="main" style={[styles.screens, { marginLeft: insets.left, marginRight: insets.right }]}>
        {children}
      </View>
      <NuvInfoBar bottom={insets.bottom} />
      <NuvNotificationStack top={insets.top} />
      <SessionNotices />
    </KeyboardAvoidingView>
  );
}

let started = false;

async function start(): Promise<void> {
  if (started) return;
  started = true;
  infoPanel.updatePanel(WELCOME);
  followSession();
  checkDayOnResume();
  if (!(await webservice.networkState()))
    await askUser({ type: 'Warning', title: 'Bağlantı yok!', text: 'İnternet bağlantınızı kontrol edin.' });
}

const styles = StyleSheet.create({
  frame: { flex: 1, backgroundColor: colors.NAVIGATIONBARBACKGROUND },
  screens: { flex: 1, backgroundColor: colors.PAGEBACKGROUNDLIGHT, overflow: 'hidden' },
});
