import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { Component, type ComponentType, type ReactNode, useEffect, useState } from 'react';
import { Dimensions, Platform } from 'react-native';
import { initialWindowMetrics, SafeAreaProvider } from 'react-native-safe-area-context';
import { saveReloadState } from '@/core/login/continuedLogin';
import { AppFrame } from '@/shell/AppFrame';
import { LoginScreen } from '@/shell/login/LoginScreen';
import { NuvScreenWrapper } from '@/shell/NuvScreenWrapper';
import { ScreenFailed, ScreenLoading } from '@/shell/ScreenState';
import { screens as shell } from '@/shell/screens';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { installDeveloperTools } from '@/ui/showcase/developerTools';
import { appinfo } from './core/appinfo';
import { logError, startErrorLog } from './core/errorLog';
import { infoPanel } from './core/infoPanel';
import {
  EdgeSwipe,
  findOpenedScreen,
  initialRouterState,
  navigation,
  navigationRef,
  onRouterStateChange,
  startBackHandling,
} from './core/navigation';
import { loadScreen, registerScreenLoader, registerScreens } from './core/screenRegistry';

const Stack = createNativeStackNavigator<{ screen: { id: string } }>();

registerScreens(shell);
registerScreenLoader(() => import('./screens'));

/** The login is there at once; every other screen comes when it is first opened. */
const screens = new Map<string, ComponentType<any>>([['Sis2102', LoginScreen]]);

/** A screen that fails leaves the others standing; one that couldn't be loaded can be asked for again. */
class Boundary extends Component<{ id: string; name: string; children: ReactNode }, { error?: Error }> {
  state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  componentDidCatch(error: Error) {
    const { name } = this.props;
    if (screens.has(name)) void logError(error, name);
    // The message says which file couldn't be loaded.
    else infoPanel.addToLog(`${name} ${appinfo.VERSION}: ${error}`);
  }

  retry = () => this.setState({ error: undefined });

  render() {
    const { id, children } = this.props;
    if (!this.state.error) return children;
    return <ScreenFailed onRetry={this.retry} onBack={() => navigation.pop(id)} />;
  }
}

function Screen({ route }: { route: { params: { id: string } } }) {
  const opening = findOpenedScreen(route.params.id);
  if (!opening) return null;
  const { name, id, props } = opening;
  return (
    <NuvScreenWrapper name={name} componentId={id}>
      {Platform.OS === 'ios' ? <EdgeSwipe componentId={id} /> : null}
      <Boundary id={id} name={name}>
        <Draw name={name} props={{ ...props, componentId: id }} />
      </Boundary>
    </NuvScreenWrapper>
  );
}

/** Code that comes within this time needs no word that it is awaited. */
const SOON_MS = 200;

/** Without a Suspense boundary: once that has shown a stand-in, it holds back whatever follows for 300 ms. */
function Draw({ name, props }: { name: string; props: object }) {
  const [Content, setContent] = useState(() => screens.get(name));
  const [isLong, setLong] = useState(false);
  const [error, setError] = useState<Error>();
  useEffect(() => {
    if (Content) return;
    const timer = setTimeout(() => setLong(true), SOON_MS);
    void loadScreen(name).then(screen => {
      screens.set(name, screen);
      setContent(() => screen);
    }, setError);
    return () => clearTimeout(timer);
  }, [name, Content]);
  if (error) throw error;
  if (Content) return <Content {...props} />;
  return isLong ? <ScreenLoading /> : null;
}

/** A browser gives its measures after the first drawing; until then there is nothing to keep free. */
const measures = initialWindowMetrics ?? {
  frame: { x: 0, y: 0, ...Dimensions.get('window') },
  insets: { top: 0, left: 0, right: 0, bottom: 0 },
};

installDeveloperTools();
void startErrorLog();

export function App() {
  useEffect(startBackHandling, []);
  return (
    <SafeAreaProvider initialMetrics={measures}>
      <DialogHost>
        <AppFrame>
          <NavigationContainer
            ref={navigationRef}
            initialState={initialRouterState('Sis2102')}
            onReady={onRouterStateChange}
            onStateChange={() => {
              onRouterStateChange();
              saveReloadState();
            }}
            documentTitle={{ formatter: () => 'NUV Mobile' }}
          >
            <Stack.Navigator screenOptions={{ headerShown: false }}>
              <Stack.Screen name="screen" component={Screen} />
            </Stack.Navigator>
          </NavigationContainer>
        </AppFrame>
      </DialogHost>
    </SafeAreaProvider>
  );
}
