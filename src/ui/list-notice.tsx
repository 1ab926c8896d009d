import { Text } from 'react-native';
import { makeStyles } from './theme/make-styles';

/** Where a list would stand if there were anything in it. */
export function ListNotice({ children }: { children: string }) {
  return <Text style={useStyles().notice}>{children}</Text>;
}

const useStyles = makeStyles((colors) => ({
  notice: {
    paddingHorizontal: 32,
    paddingVertical: 48,
    color: colors.textSecondary,
    fontSize: 15,
    lineHeight: 22,
    textAlign: 'center',
  },
}));
