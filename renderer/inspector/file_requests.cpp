/*
 * Keeps the wishes for file dialogs in a queue and works them off later in order, each through the
 * replaceable function choose.
 */
#include "renderer/inspector/file_requests.hpp"

#include "renderer/common/file_dialog.hpp"

#include <utility>

namespace Ulvo {

FileRequests::FileRequests()
    : choose([](Kind kind, std::span<const platform::FileFilter> filters) {
          switch (kind) {
          case Kind::OpenFile: return FileDialog::openFileDialog(filters);
          case Kind::SaveFile: return FileDialog::saveFileDialog(filters);
          default: return FileDialog::openPathDialog();
          }
      }) {}

void FileRequests::ask(Kind kind, std::vector<platform::FileFilter> filters, Use use) {
    requests.push_back({kind, std::move(filters), std::move(use)});
}

void FileRequests::carryOut() {
    while (!requests.empty()) { // one may ask for the next
        // The request is taken out before its dialog and its use run, since use may call ask, and
        // growing the vector would move what is still being read.
        const Request request = std::move(requests.front());
        requests.erase(requests.begin());
        if (const auto path = choose(request.kind, request.filters); !path.empty()) request.use(path);
    }
}

} // namespace Ulvo
