/*
 * Runs `navigation` in a mounted navigator and checks what happens when screens open, close or are
 * swiped away. The container needs the module's ref, initial state and `onRouterStateChange`;
 * without the last, no reappear listener would run. Each push has its own `act`, as further pushes
 * are ignored until the change has been reported.
 */
import { NavigationContainer, StackActions } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, render } from '@testing-library/react-native';
import {
  EdgeSwipe,
  initialRouterState,
  navigation,
  navigationRef,
  onRouterStateChange,
  ScreenIdContext,
  useBackHandler,
  useOnReappear,
} from './navigation';
import { registerScreens } from './screenRegistry';

const Stack = createNativeStackNavigator<{ screen: { id: string } }>();
const asked = jest.fn(() => true);
const appeared = jest.fn();

function Screen({ route }: { route: { params: { id: string } } }) {
  const { id } = route.params;
  useOnReappear(id, () => appeared(id));
  return (
    <ScreenIdContext value={id}>
      <EdgeSwipe componentId={id} />
      {id.startsWith('Form') ? <Guard /> : null}
    </ScreenIdContext>
  );
}
function Guard() {
  useBackHandler(asked);
  return null;
}

/**
 * `navigation` keeps the router's state between tests, so each test has to end with only the first
 * screen open.
 */
async function start() {
  // `push` refuses names that aren't registered. What is drawn is decided by `Screen`, from the
  // id.
  registerScreens({ Form: async () => Guard, List: async () => Guard });
  await render(
    <NavigationContainer
      ref={navigationRef}
      initialState={initialRouterState('List')}
      onStateChange={onRouterStateChange}
    >
      <Stack.Navigator>
        <Stack.Screen name="screen" component={Screen} />
      </Stack.Navigator>
    </NavigationContainer>,
  );
}

test('useOnReappear is called when a screen is in front again, not when it opens', async () => {
  await start();
  const first = navigation.currentComponentId();
  await act(async () => navigation.push('List'));
  expect(appeared.mock.calls).toEqual([]);
  await act(async () => navigation.pop());
  expect(appeared.mock.calls).toEqual([[first]]);
});

test('a swipe from the edge calls the back handlers, and closes a screen that has none', async () => {
  await start();
  const open = () => navigationRef.getRootState()!.routes.length;
  // What the navigator does by itself when a swipe has ended.
  const swipe = () => act(async () => navigationRef.dispatch(StackActions.pop()));

  await act(async () => navigation.push('List'));
  await swipe();
  expect(open()).toBe(1);

  for (const count of [2, 3]) {
    await act(async () => navigation.push('Form'));
    expect(open()).toBe(count);
  }
  // Both forms have a handler, but only the front one's is asked. It returns true, so the form
  // stays open.
  await swipe();
  expect(asked).toHaveBeenCalledTimes(1);
  expect(open()).toBe(3);
  // `popToRoot` gets past the handlers, as `isClosing` lets its action through.
  await act(async () => navigation.popToRoot());
  expect(open()).toBe(1);
});

test('closing a screen closes those opened from it, but not independent ones', async () => {
  await start();
  const list = navigation.currentComponentId();
  await act(async () => navigation.push('Form'));
  const form = navigation.currentComponentId()!;
  await act(async () => navigation.push('List'));
  await act(async () => navigation.pushIndependent('List'));
  await act(async () => navigation.push('List'));
  const conversation = navigation.currentComponentId();
  appeared.mockClear();
  // Of the five screens, the form and the list opened from it close. The independent one and the
  // list above it stay, so the front screen is the same and nothing reappears.
  await act(async () => navigation.pop(form));
  expect(navigation.currentComponentId()).toBe(conversation);
  expect(appeared).not.toHaveBeenCalled();
  await act(async () => navigation.pop());
  await act(async () => navigation.pop());
  expect(appeared).toHaveBeenLastCalledWith(list);
});
