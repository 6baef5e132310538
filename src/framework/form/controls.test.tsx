import { fireEvent, render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { controlOf } from './controls';
import { field } from './template';

test('an address keeps its small letters where the company writes in capitals, whatever its field is called', async () => {
  data.parameters = { '32767.sis.sistem.herzamanbuyukharf': 'E' };
  const typed: Record<string, unknown> = {};
  for (const name of ['earsivgonderimeposta', 'aciklama']) {
    const own = field(`scf_fatura.${name}`, name);
    const Control = controlOf(own);
    await render(
      <Control
        field={own}
        label={name}
        value="ilker@firma.com.tr"
        onChange={(text: unknown) => Object.assign(typed, { [name]: text })}
        {...({} as any)}
      />,
    );
    await fireEvent(screen.getByLabelText(name), 'blur');
  }
  expect(typed).toEqual({ aciklama: 'İLKER@FİRMA.COM.TR' });
});
