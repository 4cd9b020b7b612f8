import SwiftUI
import Capacitor
import WebKit

public struct CapacitorView: UIViewControllerRepresentable {
    public func makeUIViewController(context: Context) -> CAPBridgeViewController {
        AppViewController()
    }

    public func updateUIViewController(_ vc: CAPBridgeViewController, context: Context) {}
}

private class AppViewController: CAPBridgeViewController {
    override func capacitorDidLoad() {
        let toolkit = (bridge as! CapacitorBridge).webViewDelegationHandler
        // Two handlers of one name would end the app. The toolkit removes ours by the same name.
        toolkit.contentController.removeScriptMessageHandler(forName: "bridge")
        toolkit.contentController.add(OwnPageHandler(toolkit), name: "bridge")
    }
}

/// Other people's pages stand in frames. The toolkit would do what they ask, and write their words into a script of the app.
private class OwnPageHandler: NSObject, WKScriptMessageHandler {
    private let toolkit: WebViewDelegationHandler

    init(_ toolkit: WebViewDelegationHandler) {
        self.toolkit = toolkit
    }

    func userContentController(_ controller: WKUserContentController, didReceive message: WKScriptMessage) {
        if message.frameInfo.isMainFrame {
            toolkit.userContentController(controller, didReceive: message)
        }
    }
}
