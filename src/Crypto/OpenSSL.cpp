#include "Crypto/OpenSSL.h"

#include <openssl/crypto.h>

namespace vnx::Common {

void StartOpenSSL() { OPENSSL_init_crypto(OPENSSL_INIT_NO_ATEXIT, nullptr); }

}  // namespace vnx::Common
