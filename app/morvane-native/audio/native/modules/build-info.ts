/** Which build the WASAPI wrapper accepts. A module that was built before these changed is refused. */
export const EXPECTED_NATIVE_PHASE = '9B.2-B2-R4.5.2-B2.5A Native Position Authority Foundation';
export const EXPECTED_NATIVE_SIGNATURE =
  'morvane-native-wasapi-b2-r4-5-2-b2-5a-native-position-authority';
