import { render, screen } from '@testing-library/react-native';
import { data } from '@/core/data';
import { controlOf } from './controls';
import { field } from './template';

test.each([
  ['earsivgonderimeposta', 'none'],
  ['aciklama', 'characters'],
])('where the company writes in capitals, only addresses keep small letters: %s', async (name, capitals) => {
  data.parameters = { '32767.sis.sistem.herzamanbuyukharf': 'E' };
  const own = field(`scf_fatura.${name}`, name);
  const Control = controlOf(own);
  await render(<Control field={own} label={name} value="" onChange={() => {}} {...({} as any)} />);
  expect(screen.getByLabelText(name).props.autoCapitalize).toBe(capitals);
});
