/*
 * Opens the question about unsaved text from a pushed screen, then closes that screen without
 * answering. The navigator reports its state to `navigation`, so screens can be popped by id.
 * `DialogHost` stands around it to draw the question.
 */
import { NavigationContainer } from '@react-navigation/native';
import { createNativeStackNavigator } from '@react-navigation/native-stack';
import { act, fireEvent, render, screen } from '@testing-library/react-native';
import { Text } from 'react-native';
import { initialRouterState, navigation, navigationRef, onRouterStateChange } from '@/core/navigation';
import { registerScreens } from '@/core/screenRegistry';
import { DialogHost } from './dialogs';
import { useLeaveWithConfirmation } from './leaveScreen';

const Stack = createNativeStackNavigator<{ screen: { id: string } }>();

function Page({ route }: { route: { params: { id: string } } }) {
  // Counts as unsaved at all times, so a press asks before anything is popped.
  const leave = useLeaveWithConfirmation(route.params.id, () => true);
  return <Text onPress={leave}>Geri</Text>;
}

test('the question before leaving closes when a save ends meanwhile', async () => {
  registerScreens({ Page: async () => () => null });
  await render(
    <DialogHost>
      <NavigationContainer
        ref={navigationRef}
        initialState={initialRouterState('Page')}
        onStateChange={onRouterStateChange}
      >
        <Stack.Navigator>
          <Stack.Screen name="screen" component={Page} />
        </Stack.Navigator>
      </NavigationContainer>
    </DialogHost>,
  );
  await act(async () => navigation.push('Page'));
  const saved = navigation.currentComponentId();
  // The screen below may still be mounted with its own "Geri"; the last one belongs to the pushed
  // screen.
  await fireEvent.press(screen.getAllByText('Geri').at(-1)!);
  expect(screen.getByText(/kaydedilmedi/)).toBeTruthy();
  // Stands in for the save: the pop aborts the question's signal, `askUser` gives undefined, and
  // `confirmDiscard` false, so the handler doesn't pop again.
  await act(async () => navigation.pop(saved));
  expect(screen.queryByText(/kaydedilmedi/)).toBeNull();
});
