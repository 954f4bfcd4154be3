import type { TextInputProps } from 'react-native';
import { TextInput as ScaledInput } from './textSize';

type Autofill = TextInputProps['autoComplete'];

/** What browsers call "username" they keep with the password, to sign in with. Here that is the e-mail. */
const AUTOFILL_NAMES: { [name in NonNullable<Autofill>]?: Autofill } = { email: 'username', username: 'nickname' };

export const TextInput = Object.assign((props: TextInputProps) => {
  const { autoComplete } = props;
  return <ScaledInput {...props} autoComplete={(autoComplete && AUTOFILL_NAMES[autoComplete]) ?? autoComplete} />;
}, ScaledInput);
