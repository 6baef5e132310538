import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import {
  Component,
  type ComponentType,
  type LazyExoticComponent,
  lazy,
  type ReactNode,
  Suspense,
  useEffect,
} from 'react';
import { SafeAreaProvider } from 'react-native-safe-area-context';
import { Provider } from 'react-redux';
import { AppFrame } from '@/shell/AppFrame';
import { NuvScreenWrapper } from '@/shell/NuvScreenWrapper';
import { ScreenFailed, ScreenLoading } from '@/shell/ScreenState';
import { firstOpening, followRoutes, listenToBack, navigationRef, openingOf } from './core/navigation';
import { loadScreen } from './core/registry';
import { store } from './core/store';
import './screens';
import { DialogHost } from '@/ui/dialogs/DialogHost';
import { offerKit } from '@/ui/kitpage/development';

const Stack = createNativeStackNavigator<{ screen: { id: string } }>();

const lazyScreens = new Map<string, LazyExoticComponent<ComponentType<any>>>();

function screenOf(name: string) {
  let screen = lazyScreens.get(name);
  if (!screen) {
    screen = lazy(async () => ({ default: await loadScreen(name) }));
    lazyScreens.set(name, screen);
  }
  return screen;
}

/** A screen that fails leaves the others standing; one that couldn't be loaded can be asked for again. */
class Boundary extends Component<{ name: string; children: ReactNode }, { error?: Error }> {
  state: { error?: Error } = {};

  static getDerivedStateFromError(error: Error) {
    return { error };
  }

  retry = () => {
    lazyScreens.delete(this.props.name);
    this.setState({ error: undefined });
  };

  render() {
    return this.state.error ? <ScreenFailed onRetry={this.retry} /> : this.props.children;
  }
}

function Screen({ route }: { route: { params: { id: string } } }) {
  const opening = openingOf(route.params.id);
  if (!opening) return null;
  const { name, id, props } = opening;
  return (
    <NuvScreenWrapper componentId={id}>
      <Boundary name={name}>
        <Suspense fallback={<ScreenLoading />}>
          <Draw name={name} props={{ ...props, componentId: id }} />
        </Suspense>
      </Boundary>
    </NuvScreenWrapper>
  );
}

function Draw({ name, props }: { name: string; props: object }) {
  const Content = screenOf(name);
  return <Content {...props} />;
}

const first = { id: firstOpening('Sis2102') };

offerKit();

export function App() {
  useEffect(listenToBack, []);
  return (
    <Provider store={store}>
      <SafeAreaProvider>
        <DialogHost>
          <AppFrame>
            <NavigationContainer
              ref={navigationRef}
              onReady={followRoutes}
              onStateChange={followRoutes}
              documentTitle={{ formatter: () => 'NUV Mobile' }}
            >
              <Stack.Navigator screenOptions={{ headerShown: false }}>
                <Stack.Screen name="screen" component={Screen} initialParams={first} />
              </Stack.Navigator>
            </NavigationContainer>
          </AppFrame>
        </DialogHost>
      </SafeAreaProvider>
    </Provider>
  );
}
